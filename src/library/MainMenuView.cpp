#include "library/MainMenuView.h"

#include "content/InternetManager.h"
#include "engine/graphics/Display.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/StorageManager.h"
#include "library/PreviewCard.h"
#include "library/StorageIndex.h"
#include "state/tour/TourState.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/widgets/MenuButtons.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

using MenuShape = CardGrid::Shape;

constexpr float sheetMargin = 64, headerTop = 32, barHeight = 48, aroundCards = 40, toolsWidth = 270;

float HeaderHeight(MenuShape shape) { return shape == MenuShape::Narrow ? 2 * barHeight + 16 : barHeight; }

glm::vec2 SheetSize(MenuShape shape) {
    float aboveAndBelow = headerTop + HeaderHeight(shape) + 3 * aroundCards + barHeight;
    return CardGrid::SizeOf(shape) + glm::vec2(2 * sheetMargin, aboveAndBelow);
}

/// On a screen, the one that comes out larger.
MenuShape FittingShape() {
    if (XRManager::vrActive) return MenuShape::Bow;
    auto scale = [](MenuShape shape) {
        glm::vec2 fit = glm::vec2(Display::Size()) / SheetSize(shape);
        return std::min(fit.x, fit.y);
    };
    return scale(MenuShape::Narrow) > scale(MenuShape::Wide) ? MenuShape::Narrow : MenuShape::Wide;
}

/// Ink above the horizon and deep below, as far as any screen shows.
Object& AddMenuGround(Rectangle& parent) {
    constexpr glm::vec2 half{20000, 10000};
    Rectangle& ground = Rectangle::Create("Ground", parent);
    Look::AddPlate(Rectangle::Create("Sky", ground, half).SetPosition({0, half.y / 2}), 0, Look::ink);
    Look::AddPlate(Rectangle::Create("Floor", ground, half).SetPosition({0, -half.y / 2}), 0, Look::deep);
    return ground.GetObject();
}

/// The same all around the viewer: two pyramids that meet at the height of the eyes.
Object& BuildMenuRoom() {
    Object& room = Object::CreateInactive("MenuRoom");
    room.SetPosition(ViewDistances::menuPosition);
    room.SetLocalScale(500);
    for (float up : {1.f, -1.f}) {
        auto& half = Object::Create(up > 0 ? "Sky" : "Floor", room).Add<MeshRenderer>();
        half.mesh = std::make_shared<Mesh>(Mesh::Data{.attributes = {3},
                                                      .vertices = {0, up, 0, 1, 0, 0, 0, 0, 1, -1, 0, 0, 0, 0, -1},
                                                      .indices = {0, 1, 2, 0, 2, 3, 0, 3, 4, 0, 4, 1}});
        half.material = std::make_shared<Material>("colour");
        half.material->Set("_Colour", up > 0 ? Look::ink : Look::deep);
    }
    return room;
}

} // namespace

MainMenuView& MainMenuView::Create(Rectangle& canvas) {
    // It is wider than the view: it comes along only when the viewer has turned his back on it.
    canvas.Get<PanelCanvas>()->rotationFollow.deadzone = 110;
    Rectangle& place = Rectangle::Create("View", canvas).Fill();
    place.GetObject().SetActive(false);
    auto& view = place.GetObject().Add<MainMenuView>();
    view.ground = AddMenuGround(place);
    view.room = BuildMenuRoom();
    view.sheet = Rectangle::Create("Sheet", place);
    view.BuildHeader();
    view.BuildTools();
    view.panelPlace = Rectangle::Create("PanelPlace", *view.sheet);
    view.grid = Rectangle::Create("Cards", *view.sheet).GetObject().Add<CardGrid>();
    view.BuildPager();
    FontReplacer::ChangeFont(view.GetObject());
    return view;
}

void MainMenuView::BuildHeader() {
    const AppSettings& settings = Customization::Get().appSettings;
    header = Look::AddRow("Header", *sheet).Get<Rectangle>();
    LineLayout& brand = Look::AddRow("Brand", *header, 16);
    brand.GetObject().Add<LayoutElement>().preferred.y = barHeight;
    if (settings.menuLogoEnabled)
        Look::AddLogo(*brand.Get<Rectangle>(), barHeight).GetObject().Add<LayoutElement>().preferred =
            glm::vec2(barHeight);
    if (!settings.menuTitleText.empty())
        Look::AddText("Title", *brand.Get<Rectangle>(), settings.menuTitleText, Look::OneLine(Look::heading),
                      Customization::Get().colorSettings.uiMenuTextColor);

    Rectangle& sections = *Look::AddRow("Sections", *header, 8).Get<Rectangle>();
    for (std::string name : {"Featured", "Favorites", "Storage", "Online"}) {
        MenuButtonVR& button = MenuButtonVR::Create(sections, name, "MainMenu/" + name);
        button.onClicked.Add(*this, [this, name] { onMenuItem(name); });
        if (name == "Featured")
            button.available = [] {
                return InternetManager::internetAccessible || !StorageIndex::Instance()->OwnTours().Empty();
            };
    }
}

void MainMenuView::BuildTools() {
    LineLayout& row = Look::AddRow("Tools", *sheet, 8);
    row.alignment.x = 1;
    tools = row.Get<Rectangle>();
    VRButton& add = *Look::AddButton("AddTour", *tools, "MainMenu/AddTour", Look::Icon::plus).button;
    MenuButtonVR::AddTo(add, "AddTour").onClicked.Add(*this, [this] { onMenuItem("AddTour"); });

    VRButton& settings = *Look::AddIconButton("Settings", *tools, "MainMenu/Settings", Look::Icon::settings).button;
    settings.sendToRemote = true;
    settings.onClick.Add(*this, [this] { onMenuItem("Settings"); });
    auto show = [&settings](auto&, auto& key, auto&) { settings.GetObject().SetActive(!Preferences::GetBool(key)); };
    Preferences::RegisterEvent("global", "bHideSettings", settings, show, true);
}

void MainMenuView::BuildPager() {
    LineLayout& row = Look::AddRow("Pages", *sheet, 8);
    row.alignment.x = 0.5f;
    pager = row.Get<Rectangle>();
    // Beyond the last page comes the first one again.
    auto addButton = [this](std::string name, const char* icon, int by) {
        auto parts = Look::AddIconButton(name, *pager, "TourMenu/" + name, icon, Look::ButtonKind::Quiet);
        parts.icon->SetStyle({.font = parts.icon->Style().font, .size = 24, .lineHeight = 24});
        parts.icon->Get<LayoutElement>()->preferred = glm::vec2(24);
        parts.button->sendToRemote = true;
        parts.button->onClick.Add(*this, [this, by] {
            if (pages > 0) onPage((TourLists::currentPage + by + pages) % pages);
        });
    };
    addButton("Previous", Look::Icon::back, -1);
    numbers = Look::AddRow("Numbers", *pager, 8).Get<Rectangle>();
    addButton("Next", Look::Icon::forward, 1);
    pager->GetObject().SetActive(false);
}

void MainMenuView::ShowPages(int count) {
    constexpr int most = 7;
    pages = count;
    pager->GetObject().SetActive(pages > 1);
    int first = std::clamp(TourLists::currentPage - most / 2, 0, std::max(pages - most, 0));
    int end = std::min(first + most, pages);
    std::erase_if(pageButtons, [&](auto& entry) {
        if (entry.first < first || entry.first >= end) entry.second->Destroy();
        return !entry.second;
    });
    for (int page = first; page < end; page++) {
        if (pageButtons.contains(page)) continue;
        PageButton& button = PageButton::Create(*numbers, page);
        button.onClicked.Add(*this, [this, page] { onPage(page); });
        button.GetObject().SetSiblingIndex(page - first);
        FontReplacer::ChangeFont(button.GetObject());
        pageButtons[page] = button.GetObject();
    }
}

Object& MainMenuView::AddEmptyCard() {
    const AppSettings& settings = Customization::Get().appSettings;
    const std::string& section = TourLists::currentMenu;
    Rectangle& card = Look::AddPanelColumn("EmptyCard", *grid->Get<Rectangle>(), 520);
    Look::AddText("Heading", card, "MainMenu/Nothing", Look::heading);
    if (section != "Storage" || !settings.brandedVersion)
        Look::AddText("Text", card, {}, Look::text)
            .SetText(LanguageTools::GetTranslation("MainMenu/Empty" + section, {},
                                                   {StorageManager::preferredStoragePathText}));

    if (!settings.storageOnly && !settings.demoMode && !Preferences::GetBool("bShowFavOnly")) {
        LineLayout& row = Look::AddRow("Buttons", card);
        row.alignment.x = 1;
        row.padding.w = 12;
        std::string leadsTo = section == "Storage" ? "AddTour" : "Featured";
        const char* words = section == "Storage"    ? "MainMenu/AddTour"
                            : section == "Featured" ? "Dialog/TryAgain"
                                                    : "MainMenu/ShowAll";
        VRButton& button = *Look::AddButton("Go", *row.Get<Rectangle>(), words, nullptr, Look::ButtonKind::Main).button;
        button.sendToRemote = true;
        button.onClick.Add(*this, [this, leadsTo] { onMenuItem(leadsTo); });
    }
    FontReplacer::ChangeFont(card.GetObject());
    return card.GetObject();
}

void MainMenuView::OnDisable() {
    if (room) room->SetActive(false);
}

void MainMenuView::Follow() {
    // A flare shines in the world, which a ground over the screen would hide.
    bool inRoom = XRManager::vrActive || !TourState::menuFlaresDict.empty();
    ground->SetActive(!inRoom);
    room->SetActive(inRoom);
    sheet->GetObject().SetActive(TourLists::currentMenu != "Settings");
    if (MenuShape fitting = FittingShape(); fitting != shape) {
        shape = fitting;
        auto& line = *header->Get<LineLayout>();
        line.column = shape == MenuShape::Narrow;
        line.spacing = line.column ? 16 : 32;
        header->MarkDirty();
        shape == MenuShape::Bow ? ArrangeInBow() : ArrangeOnScreen();
        grid->SetShape(fitting);
    }
}

void MainMenuView::ArrangeOnScreen() {
    glm::vec2 size = SheetSize(*shape), cards = CardGrid::SizeOf(*shape);
    GetObject().GetAbove<PanelCanvas>()->reference = size;
    sheet->Pin({0.5f, 0.5f}, {0, 0}, size).SetDepth(0).GetObject().SetLocalScale(1);
    float headerWidth = cards.x - (shape == MenuShape::Narrow ? 0 : toolsWidth);
    float cardsTop = headerTop + HeaderHeight(*shape) + aroundCards;
    header->Pin({0, 1}, {sheetMargin, -headerTop}, {headerWidth, HeaderHeight(*shape)});
    tools->Pin({1, 1}, {-sheetMargin, -headerTop}, {toolsWidth, barHeight});
    grid->Get<Rectangle>()->Pin({0.5f, 1}, {0, -cardsTop}, cards);
    panelPlace->Pin({0.5f, 1}, {0, -cardsTop}, {cards.x, PreviewCard::size.y});
    pager->Pin({0.5f, 0}, {0, aroundCards}, {cards.x, barHeight});
    for (auto& bent : {header, tools}) bent->SetDepth(0).GetObject().SetLocalRotation(Euler(0, 0, 0));
    pager->SetDepth(0);
}

void MainMenuView::ArrangeInBow() {
    constexpr float unit = CardGrid::unitSize, radius = CardGrid::distance / unit, headerWidth = 640;
    // Behind the panels, and straight before the eyes.
    const PanelCanvas& canvas = *GetObject().GetAbove<PanelCanvas>();
    sheet->Pin({0.5f, 0.5f}, {0, canvas.HeightAt(0)}, SheetSize(MenuShape::Wide));
    sheet->SetDepth((CardGrid::distance - PanelCanvas::distance) / PanelCanvas::unitSize);
    sheet->GetObject().SetLocalScale(unit / PanelCanvas::unitSize);

    auto halfAngle = [](float width) { return glm::degrees(std::atan(width / 2 / radius)); };
    float firstRow = CardGrid::gridRowHeight.empty() ? 0 : CardGrid::gridRowHeight.front() / unit;
    float edge = (CardGrid::gridAngles.empty() ? 0 : CardGrid::gridAngles.back()) + halfAngle(PreviewCard::size.x);
    float height = firstRow + PreviewCard::size.y / 2 + aroundCards + barHeight / 2;
    CardGrid::PlaceOnBow(header->SetSizeOffset({headerWidth, barHeight}), halfAngle(headerWidth) - edge, height);
    CardGrid::PlaceOnBow(tools->SetSizeOffset({toolsWidth, barHeight}), edge - halfAngle(toolsWidth), height);
    glm::vec2 cards = CardGrid::SizeOf(MenuShape::Wide);
    grid->Get<Rectangle>()->Pin({0.5f, 0.5f}, {0, 0}, cards);
    panelPlace->Pin({0.5f, 0.5f}, {0, firstRow}, {cards.x, PreviewCard::size.y});
    glm::vec3 paging = CardGrid::gridPagingPosition / unit;
    pager->Pin({0.5f, 0.5f}, paging, {cards.x, barHeight}).SetDepth(paging.z - radius);
}

} // namespace lumora
