#include "library/MainMenu.h"

#include "engine/base/Workers.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "foundation/storage/StorageManager.h"
#include "library/StoredTours.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/widgets/MenuButtons.h"
#include "xr/devices/XRManager.h"

#include <algorithm>

namespace lumora {

namespace {

constexpr int columns = 4, cardsPerPage = 2 * columns;
constexpr float margin = 64, gap = 24, width = 1280 - 2 * margin;

/// Ink above the horizon and deep below, as far as any screen shows.
Object& AddGround(Rectangle& sheet) {
    constexpr glm::vec2 half{20000, 10000};
    Rectangle& ground = Rectangle::Create("Ground", sheet);
    Look::AddPlate(Rectangle::Create("Sky", ground, half).SetPosition({0, half.y / 2}), 0, Look::ink);
    Look::AddPlate(Rectangle::Create("Floor", ground, half).SetPosition({0, -half.y / 2}), 0, Look::deep);
    return ground.GetObject();
}

/// The same all around a headset: two pyramids that meet at the height of the eyes.
Object& BuildRoom() {
    Object& room = Object::Create("MenuRoom");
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

void MainMenu::Build() {
    Rectangle& canvas = PanelCanvas::Create("MainMenu", Look::ScreenOrder::Menu);
    auto& menu = canvas.GetObject().Add<MainMenu>();
    Rectangle& sheet = Rectangle::Create("Sheet", canvas, {1280, 720});
    menu.view = sheet.GetObject();
    menu.view->SetActive(false);
    menu.ground = AddGround(sheet);
    menu.room = BuildRoom();
    menu.BuildHeader(sheet);
    menu.BuildCards(sheet);
    menu.BuildPager(sheet);
}

void MainMenu::BuildHeader(Rectangle& sheet) {
    constexpr float top = -32, height = 48;
    Look::AddLogo(sheet, height).Place().Pin({0, 1}, {margin, top}, {height, height});
    Look::AddText("Title", sheet, "Tours/Title", Look::heading).Place().Pin({0, 1}, {margin + 72, top}, {300, height});
    TextStyle oneLine = Look::small;
    oneLine.maxLines = 1;
    oneLine.tags = false;
    folder = Look::AddText("Folder", sheet, {}, oneLine, Look::mist, AlignX::Right);
    folder->Place().Pin({1, 1}, {-margin, top}, {width - 380, height});
}

void MainMenu::BuildCards(Rectangle& sheet) {
    for (int i = 0; i < cardsPerPage; i++) {
        TourCard& card = TourCard::Create("Card" + std::to_string(i + 1), sheet);
        glm::vec2 step = (TourCard::size + gap) * glm::vec2(i % columns, i / columns);
        card.Get<Rectangle>()->Pin({0, 1}, {margin + step.x, -120 - step.y}, TourCard::size);
        card.Show(nullptr);
        cards.emplace_back(card);
    }
    nothing = Look::AddText("Nothing", sheet, "Tours/Nothing", Look::heading, Look::white, AlignX::Centre).GetObject();
    nothing->Get<Rectangle>()->Fill(0, 100);
    nothing->SetActive(false);
}

void MainMenu::BuildPager(Rectangle& sheet) {
    LineLayout& row = Look::AddRow("Pages", sheet);
    row.alignment = {0.5f, 0.5f};
    Rectangle& place = row.Get<Rectangle>()->Pin({0.5f, 1}, {0, -632}, {width, 48});
    auto addButton = [&](const char* name, const char* icon, int by) {
        auto parts = Look::AddIconButton(name, place, fmt::format("TourMenu/{}", name), icon, Look::ButtonKind::Quiet);
        parts.button->onClick.Add(*this, [this, by] { ShowPage(TourLists::currentPage + by); });
    };
    addButton("Previous", Look::Icon::back, -1);
    pageNumbers = Look::AddRow("Numbers", place, 8).Get<Rectangle>();
    addButton("Next", Look::Icon::forward, 1);
    pager = place.GetObject();
    pager->SetActive(false);
}

void MainMenu::Awake() {
    if (!Claim(*this)) return;
    StateManager::appState.onChanged.Add(*this, [this](auto, AppState state) {
        view->SetActive(state == AppState::Menu);
        if (view->Active()) Show();
    });
    EventManager::onTourConfigLoaded.Add(*this, [](const std::string& file, const std::string& path) {
        TourLists::viewed[path + file] = DescribeTour(TourState::open, path, file);
    });
    StorageManager::OnStorageChanged.Add(*this, [this] {
        if (view->Active()) Show();
    });
}

void MainMenu::LateUpdate() {
    ground->SetActive(!XRManager::vrActive);
    room->SetActive(XRManager::vrActive && view->Active());
}

void MainMenu::Show() {
    Get<PanelCanvas>()->Recentre();
    folder->SetText(LanguageTools::GetTranslation("Tours/Folder", {}, {StorageManager::preferredStoragePathText}));
    finding.Stop();
    finding = StartRoutine(FindTours());
}

Routine MainMenu::FindTours() {
    std::vector<Path> folders{Folders::Assets() / "tours", StorageManager::internalStoragePath,
                              StorageManager::externalStoragePath};
    TourReadOptions options{Customization::Get().appSettings.supportsPano2vrVersion};
    auto find = [folders, options](std::stop_token stop) { return FindStoredTours(folders, options, stop); };
    JobResult<std::vector<TourXml>> stored = co_await Workers::Run(std::move(find));

    tours = stored.value.value_or(std::vector<TourXml>());
    for (auto& [address, tour] : TourLists::viewed)
        if (std::ranges::none_of(tours, [&at = address](auto& other) { return other.path + other.xmlFile == at; }))
            tours.insert(tours.begin(), tour);
    nothing->SetActive(tours.empty());
    ShowPage(TourLists::currentPage);
}

void MainMenu::ShowPage(int page) {
    int count = int(tours.size()), pages = std::max(1, (count + cardsPerPage - 1) / cardsPerPage);
    page = TourLists::currentPage = (page + pages) % pages;
    for (int i = 0, index = page * cardsPerPage; i < cardsPerPage; i++, index++)
        cards[i]->Show(index < count ? &tours[index] : nullptr);
    pager->SetActive(pages > 1);
    ShowPageNumbers(page, pages);
}

/// Of many pages, those around the one that is shown.
void MainMenu::ShowPageNumbers(int page, int pages) {
    constexpr int most = 9;
    auto& numbers = pageNumbers->GetObject().Children();
    for (int next = int(numbers.size()); next < pages; next++)
        PageButton::Create(*pageNumbers, next).onClicked.Add(*this, [this, next] { ShowPage(next); });
    int first = std::clamp(page - most / 2, 0, std::max(pages - most, 0)), end = std::min(first + most, pages);
    for (int i = 0; i < int(numbers.size()); i++) numbers[i]->SetActive(i >= first && i < end);
}

} // namespace lumora
