#include "library/MenuSheet.h"

#include "engine/graphics/Display.h"
#include "foundation/ports/GuidedSession.h"
#include "library/MenuGround.h"
#include "library/PreviewCard.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/canvases/ScreenEdges.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

using MenuShape = CardGrid::Shape;

/// The height above the header, the margin at the sides, the room above and below the cards, and that for the tools.
struct Measures {
    float top = 32, side = 64, aroundCards = 40, tools = 270, headerHeight = MenuSheet::barHeight;
};

Measures MeasuresOf(MenuShape shape) {
    // An upright window and a small one have no room to spare.
    constexpr float twoBars = 2 * MenuSheet::barHeight + 16;
    switch (shape) {
    case MenuShape::Narrow: return {.side = 24, .aroundCards = 24, .headerHeight = twoBars};
    case MenuShape::Small: return {.top = 16, .side = 16, .aroundCards = 12, .tools = 120};
    case MenuShape::SmallNarrow: return {.top = 16, .side = 16, .aroundCards = 12, .headerHeight = twoBars};
    default: return {};
    }
}

glm::vec2 SheetSize(MenuShape shape) {
    Measures measures = MeasuresOf(shape);
    float aboveAndBelow = measures.top + measures.headerHeight + 3 * measures.aroundCards + MenuSheet::barHeight;
    return CardGrid::SizeOf(shape) + glm::vec2(2 * measures.side, aboveAndBelow);
}

/// The shape that fits the view: on a screen, the one that makes the cards larger. Small pages are for windows in which
/// the usual ones can't be read.
MenuShape FittingShape(bool smallPages) {
    constexpr float readable = 0.9f;
    if (XRManager::vrActive) return MenuShape::Bow;
    auto scale = [](MenuShape shape) {
        glm::vec2 fit = (1.0f - ScreenEdges::taken) * glm::vec2(Display::Size()) / SheetSize(shape);
        return std::min(fit.x, fit.y);
    };
    auto larger = [&](MenuShape one, MenuShape other) { return scale(other) > scale(one) ? other : one; };
    MenuShape usual = larger(MenuShape::Wide, MenuShape::Narrow);
    // An edition may have so many columns that its cards are small in every window.
    glm::vec2 window = glm::vec2(Display::Size()) / PanelCanvas::usualSize;
    if (!smallPages || std::min(window.x, window.y) >= readable || scale(usual) >= readable) return usual;
    return larger(usual, larger(MenuShape::Small, MenuShape::SmallNarrow));
}

} // namespace

MenuSheet& MenuSheet::Create(std::string name, Rectangle& canvas) {
    // The sheet is wider than the view: it follows only when the viewer has turned away from it.
    canvas.Get<PanelCanvas>()->rotationFollow.deadzone = 110;
    canvas.Get<PanelCanvas>()->uprightWidth = 0;
    Rectangle& place = Rectangle::Create(std::move(name), canvas).Fill();
    place.GetObject().SetActive(false);
    auto& self = place.GetObject().Add<MenuSheet>();
    self.ground = MenuGround::Create(place).GetObject();
    self.sheet = Rectangle::Create("Sheet", place);
    self.header = Look::AddRow("Header", *self.sheet).Get<Rectangle>();
    LineLayout &tools = Look::AddRow("Tools", *self.sheet, 8), &pages = Look::AddRow("Pages", *self.sheet, 8);
    tools.alignment.x = 1;
    pages.alignment.x = 0.5f;
    self.tools = tools.Get<Rectangle>();
    self.pages = pages.Get<Rectangle>();
    self.panelPlace = Rectangle::Create("PanelPlace", *self.sheet);
    self.grid = Rectangle::Create("Cards", *self.sheet).GetObject().Add<CardGrid>();
    return self;
}

void MenuSheet::OnDisable() {
    if (surroundings) surroundings->SetActive(false);
}

void MenuSheet::Follow() {
    ground->SetActive(!surroundings);
    if (surroundings) surroundings->SetActive(true);
    // The devices of a session turn the same pages.
    MenuShape fitting = FittingShape(hasSmallPages && !GuidedSession::Get().Status().available);
    if (std::exchange(besideTools, ScreenEdges::taken) != ScreenEdges::taken || fitting != shape) {
        shape = fitting;
        auto& line = *header->Get<LineLayout>();
        line.column = CardGrid::IsNarrow(fitting);
        line.spacing = shape == MenuShape::Wide || shape == MenuShape::Bow ? 32 : 16;
        line.alignment.y = line.column ? 1 : 0.5f;
        header->MarkDirty();
        shape == MenuShape::Bow ? ArrangeInBow() : ArrangeOnScreen();
        grid->SetShape(fitting);
    }
}

void MenuSheet::ArrangeOnScreen() {
    glm::vec2 size = SheetSize(*shape), cards = CardGrid::SizeOf(*shape);
    glm::vec2 free = 1.0f - ScreenEdges::taken, middle(free.x / 2, 1 - free.y / 2);
    GetObject().GetAbove<PanelCanvas>()->reference = size / free;
    sheet->Pin({0.5f, 0.5f}, {0, 0}, size).SetAnchors(middle, middle).SetDepth(0).GetObject().SetLocalScale(1);
    Measures measures = MeasuresOf(*shape);
    float headerWidth = cards.x - (CardGrid::IsNarrow(*shape) ? 0 : measures.tools);
    float cardsTop = measures.top + measures.headerHeight + measures.aroundCards;
    header->Pin({0, 1}, {measures.side, -measures.top}, {headerWidth, measures.headerHeight});
    tools->Pin({1, 1}, {-measures.side, -measures.top}, {measures.tools, barHeight});
    grid->Get<Rectangle>()->Pin({0.5f, 1}, {0, -cardsTop}, cards);
    panelPlace->Pin({0.5f, 1}, {0, -cardsTop}, {cards.x, CardGrid::CardSizeOf(*shape).y});
    pages->Pin({0.5f, 0}, {0, measures.aroundCards}, {cards.x, barHeight});
    for (auto& bent : {header, tools}) bent->SetDepth(0).GetObject().SetLocalRotation(Euler(0, 0, 0));
    pages->SetDepth(0);
}

void MenuSheet::ArrangeInBow() {
    constexpr float unit = CardGrid::unitSize, radius = CardGrid::distance / unit;
    Measures measures = MeasuresOf(MenuShape::Bow);
    // The background is behind the panels, and straight before the eyes.
    const PanelCanvas& canvas = *GetObject().GetAbove<PanelCanvas>();
    sheet->Pin({0.5f, 0.5f}, {0, canvas.HeightAt(0)}, SheetSize(MenuShape::Wide));
    sheet->SetDepth((CardGrid::distance - PanelCanvas::distance) / PanelCanvas::unitSize);
    sheet->GetObject().SetLocalScale(unit / PanelCanvas::unitSize);

    auto halfAngle = [](float width) { return glm::degrees(std::atan(width / 2 / radius)); };
    float firstRow = CardGrid::gridRowHeight.empty() ? 0 : CardGrid::gridRowHeight.front() / unit;
    // Above wide rows, the header stays within the viewer's field of view.
    constexpr float farthest = 34;
    float lastColumn = CardGrid::gridAngles.empty() ? 0 : std::min(CardGrid::gridAngles.back(), farthest);
    float edge = lastColumn + halfAngle(PreviewCard::size.x);
    // The header takes all that the tools leave: an edition's title needs it.
    float headerWidth = 2 * radius * std::tan(glm::radians(edge - halfAngle(measures.tools + CardGrid::gap)));
    float height = firstRow + PreviewCard::size.y / 2 + measures.aroundCards + barHeight / 2;
    CardGrid::PlaceOnBow(header->SetSizeOffset({headerWidth, barHeight}), halfAngle(headerWidth) - edge, height);
    CardGrid::PlaceOnBow(tools->SetSizeOffset({measures.tools, barHeight}), edge - halfAngle(measures.tools), height);
    glm::vec2 cards = CardGrid::SizeOf(MenuShape::Wide);
    grid->Get<Rectangle>()->Pin({0.5f, 0.5f}, {0, 0}, cards);
    panelPlace->Pin({0.5f, 0.5f}, {0, firstRow}, {cards.x, PreviewCard::size.y});
    glm::vec3 paging = CardGrid::gridPagingPosition / unit;
    pages->Pin({0.5f, 0.5f}, paging, {cards.x, barHeight}).SetDepth(paging.z - radius);
}

} // namespace lumora
