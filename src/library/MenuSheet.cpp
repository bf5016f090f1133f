#include "library/MenuSheet.h"

#include "engine/graphics/Display.h"
#include "library/MenuGround.h"
#include "library/PreviewCard.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/canvases/ScreenEdges.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

using MenuShape = CardGrid::Shape;

constexpr float headerTop = 32, toolsWidth = 270;

/// The margin at the sides, and above and below the cards. An upright window has no room to spare.
float SheetMargin(MenuShape shape) { return shape == MenuShape::Narrow ? 24 : 64; }
float AroundCards(MenuShape shape) { return shape == MenuShape::Narrow ? 24 : 40; }

float HeaderHeight(MenuShape shape) {
    constexpr float bar = MenuSheet::barHeight;
    return shape == MenuShape::Narrow ? 2 * bar + 16 : bar;
}

glm::vec2 SheetSize(MenuShape shape) {
    float aboveAndBelow = headerTop + HeaderHeight(shape) + 3 * AroundCards(shape) + MenuSheet::barHeight;
    return CardGrid::SizeOf(shape) + glm::vec2(2 * SheetMargin(shape), aboveAndBelow);
}

/// The shape that fits the view: on a screen, the one that makes the cards larger.
MenuShape FittingShape() {
    if (XRManager::vrActive) return MenuShape::Bow;
    auto scale = [](MenuShape shape) {
        glm::vec2 fit = (1.0f - ScreenEdges::taken) * glm::vec2(Display::Size()) / SheetSize(shape);
        return std::min(fit.x, fit.y);
    };
    return scale(MenuShape::Narrow) > scale(MenuShape::Wide) ? MenuShape::Narrow : MenuShape::Wide;
}

} // namespace

MenuSheet& MenuSheet::Create(std::string name, Rectangle& canvas) {
    // The sheet is wider than the view: it follows only when the viewer has turned away from it.
    canvas.Get<PanelCanvas>()->rotationFollow.deadzone = 110;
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
    MenuShape fitting = FittingShape();
    if (std::exchange(besideTools, ScreenEdges::taken) != ScreenEdges::taken || fitting != shape) {
        shape = fitting;
        auto& line = *header->Get<LineLayout>();
        line.column = shape == MenuShape::Narrow;
        line.spacing = line.column ? 16 : 32;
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
    float margin = SheetMargin(*shape), aroundCards = AroundCards(*shape);
    float headerWidth = cards.x - (shape == MenuShape::Narrow ? 0 : toolsWidth);
    float cardsTop = headerTop + HeaderHeight(*shape) + aroundCards;
    header->Pin({0, 1}, {margin, -headerTop}, {headerWidth, HeaderHeight(*shape)});
    tools->Pin({1, 1}, {-margin, -headerTop}, {toolsWidth, barHeight});
    grid->Get<Rectangle>()->Pin({0.5f, 1}, {0, -cardsTop}, cards);
    panelPlace->Pin({0.5f, 1}, {0, -cardsTop}, {cards.x, PreviewCard::size.y});
    pages->Pin({0.5f, 0}, {0, aroundCards}, {cards.x, barHeight});
    for (auto& bent : {header, tools}) bent->SetDepth(0).GetObject().SetLocalRotation(Euler(0, 0, 0));
    pages->SetDepth(0);
}

void MenuSheet::ArrangeInBow() {
    constexpr float unit = CardGrid::unitSize, radius = CardGrid::distance / unit, headerWidth = 640;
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
    float height = firstRow + PreviewCard::size.y / 2 + AroundCards(MenuShape::Bow) + barHeight / 2;
    CardGrid::PlaceOnBow(header->SetSizeOffset({headerWidth, barHeight}), halfAngle(headerWidth) - edge, height);
    CardGrid::PlaceOnBow(tools->SetSizeOffset({toolsWidth, barHeight}), edge - halfAngle(toolsWidth), height);
    glm::vec2 cards = CardGrid::SizeOf(MenuShape::Wide);
    grid->Get<Rectangle>()->Pin({0.5f, 0.5f}, {0, 0}, cards);
    panelPlace->Pin({0.5f, 0.5f}, {0, firstRow}, {cards.x, PreviewCard::size.y});
    glm::vec3 paging = CardGrid::gridPagingPosition / unit;
    pages->Pin({0.5f, 0.5f}, paging, {cards.x, barHeight}).SetDepth(paging.z - radius);
}

} // namespace lumora
