#include "ui/dialogs/HotspotMenu.h"

#include "engine/scene/MethodTable.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/Quiz.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourNames.h"
#include "state/tour/TourState.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/headset/HeadsetButtons.h"
#include "ui/look/ButtonTip.h"
#include "xr/devices/ControllerButtons.h"

namespace lumora {

static const bool hotspotMenuRepeatable =
    MethodTable::AddRepeatable<HotspotMenu>("NextPage", [](HotspotMenu& menu, std::string_view) { menu.NextPage(); }) &&
    MethodTable::AddRepeatable<HotspotMenu>("PreviousPage",
                                            [](HotspotMenu& menu, std::string_view) { menu.PreviousPage(); }) &&
    MethodTable::AddRepeatable<HotspotMenu>("HideMenu", [](HotspotMenu& menu, std::string_view) { menu.HideMenu(); });

static constexpr float usualWidth = 720, rowHeight = 48;

DialogPanel& HotspotMenu::BuildDialog(Rectangle& canvas) {
    constexpr float spacing = 20;
    Rectangle& panel = Look::AddPanelColumn("TourDialog", canvas, usualWidth, spacing);
    panel.GetObject().SetActive(false);
    auto& dialog = panel.GetObject().Add<DialogPanel>();
    auto& menu = panel.GetObject().Add<HotspotMenu>();
    menu.dialog = dialog;
    menu.BuildHeader(panel);
    menu.BuildList(panel);
    menu.BuildFooter(panel);
    dialog.modal = false;
    dialog.inTourOnly = true;
    // A user who has walked on, or has clicked beside the menu, no longer needs it.
    EventManager::onTourBeforeNodeChanged.Add(menu, [&menu](auto&, auto&) { menu.HideMenu(); });
    ControllerButtons::emptyButtonPress.Add(menu, [&menu] { menu.LeaveMenu(); });
    dialog.onOpened.Add(menu, [&menu] { menu.BuildMenu(); });
    // Where it stands beside a guide's tools depends on its size.
    panel.onResized.Add(menu, [&menu] { menu.LateUpdate(); });
    return dialog;
}

void HotspotMenu::GiveWay() {
    if (DialogManager::currentOpenDialog == "tourdialog") DialogManager::GoBack();
}

void HotspotMenu::BuildHeader(Rectangle& panel) {
    Rectangle& header = *Look::AddRow("Header", panel).Get<Rectangle>();
    Rectangle& column = *Look::AddColumn("Names", header, 0).Get<Rectangle>();
    Look::TakeRest(column);
    placeCount = Look::AddText("Places", column, {}, Look::small, Look::mist);
    tourTitle =
        Look::AddText("Tour", column, {}, Look::OneLine(Look::title), Customization::Get().colorSettings.dialogTitle);
    header.GetObject().Add<HeadsetButtons>().Build(header);
    auto close = Look::AddIconButton("Close", header, "Dialog/Close", Look::Icon::close);
    close.button->onClick.Add(*this, [this] { HideMenu(); });
    close.button->sendToRemote = true;
    dialog->backButton = close.button;
}

void HotspotMenu::BuildList(Rectangle& panel) {
    list = Rectangle::Create("List", panel).GetObject().Add<GridLayout>();
    list->columnFirst = true;
    const Colour& here = Customization::Get().colorSettings.mainColor;
    for (int i = 0; i < itemsPerPage; i++) {
        Slot slot;
        slot.parts = Look::AddButton("Place" + std::to_string(i + 1), *list->Get<Rectangle>(), " ", Look::Icon::tick,
                                     Look::ButtonKind::Quiet);
        slot.parts.button->onClick.Add(*this, [this, i] { ActivateHotspot(i); });
        Rectangle& sign = Look::AddLookSign("Here", slot.parts.icon->Place(), 20, here);
        for (Ring* ring : sign.GetObject().GetAllBelow<Ring>(true))
            slot.parts.button->AddColours(*ring, {here, Look::ink, Look::ink, here, here});
        slot.hereSign = sign.GetObject();
        slots.push_back(slot);
    }
}

void HotspotMenu::BuildFooter(Rectangle& panel) {
    footer = Look::AddRow("Footer", panel);
    Rectangle& line = *footer->Get<Rectangle>();
    Rectangle& pager = *Look::AddRow("Pages", line).Get<Rectangle>();
    pagePanel = pager.GetObject();
    auto previous = Look::AddIconButton("Previous", pager, "TourMenu/Previous", Look::Icon::back);
    previous.button->onClick.Add(*this, [this] { PreviousPage(); });
    pageTitle = Look::AddText("Page", pager, {}, Look::small, Look::mist);
    auto next = Look::AddIconButton("Next", pager, "TourMenu/Next", Look::Icon::forward);
    next.button->onClick.Add(*this, [this] { NextPage(); });
    // Whoever turns pages reads the names above the buttons.
    for (auto& button : {previous, next}) button.place->Get<ButtonTip>()->below = true;

    Look::TakeRest(Rectangle::Create("Gap", line));
    auto again = Look::AddButton("StartAgain", line, "TourMenu/StartAgain", Look::Icon::startAgain);
    again.button->onClick.Add(*this, [this] {
        if (Quiz::Get().HasAnswersToLose()) return LeaveMenu(), DialogManager::The().ShowDialog("StartAgain");
        HideMenu();
        Navigator::Get().RestartTour();
    });
    auto tours = Look::AddButton("AllTours", line, "TourMenu/AllTours", Look::Icon::allTours);
    tours.button->onClick.Add(*this, [this] {
        HideMenu();
        Navigator::Get().ShowMenu(true);
    });
    buttonMenu = tours.place->GetObject();
}

void HotspotMenu::BuildMenu() {
    places.clear();
    for (size_t i = 0; i < TourState::open.eyeNodePairs.size(); i++) {
        auto& set = TourState::open.eyeNodePairs[i];
        if (set.empty()) continue;
        Place place{.nodeId = set.front(), .title = set.front()};
        const Record& node = TourState::NodeValues(place.nodeId);
        if (node.Has("userdata_title")) place.title = SkinPlaceholders::TitleForReaders(node["userdata_title"]);
        if (place.title.empty()) place.title = LanguageTools::GetTranslation("TourMenu/Untitled", {}, {place.nodeId});
        place.visited = TourState::IsVisited(TourState::currentTourXml, static_cast<int>(i));
        places.push_back(std::move(place));
    }
    placeCount->SetText(places.size() == 1
                            ? LanguageTools::GetTranslation("TourMenu/OnePlace")
                            : LanguageTools::GetTranslation("TourMenu/Places", {}, {std::to_string(places.size())}));
    // The title is the same as on the tour's card in the menu.
    std::string title = SkinPlaceholders::TitleForReaders(TourState::open.tourDict["tour_title"]);
    if (title.empty()) title = SkinPlaceholders::TitleForReaders(TourState::open.tourDict["start_title"]);
    if (title.empty()) title = NameOfFolder(TourState::currentTourXml);
    tourTitle->SetText(title);
    tourTitle->GetObject().SetActive(!title.empty());
    buttonMenu->SetActive(TourState::MenuAllowed());
    currentPage = 0;
    ShowMenu();
}

int HotspotMenu::TotalPages() const { return (static_cast<int>(places.size()) + itemsPerPage - 1) / itemsPerPage; }

void HotspotMenu::ShowMenu() {
    int pages = TotalPages(), count = static_cast<int>(places.size()), first = currentPage * itemsPerPage;
    pagePanel->SetActive(pages > 1);
    pageTitle->SetText(
        LanguageTools::GetTranslation("TourMenu/Page", {}, {std::to_string(currentPage + 1), std::to_string(pages)}));
    // The last page is as high as the others, so that the buttons for turning pages stay in place.
    int slotsInUse = std::min(count, itemsPerPage);
    dialog->mainButton = slots[0].parts.button;
    for (int i = 0; i < itemsPerPage; i++) {
        slots[i].parts.place->GetObject().SetActive(i < slotsInUse);
        ShowPlace(slots[i], first + i < count ? &places[first + i] : nullptr);
    }
}

void HotspotMenu::ShowPlace(Slot& slot, const Place* place) {
    auto& parts = slot.parts;
    bool here = place && place->nodeId == NodeState::currentNodeId;
    if (here) dialog->mainButton = parts.button;
    parts.label->SetText(place ? place->title : std::string());
    parts.label->SetWeight(here ? FontWeight::Bold : FontWeight::Medium);
    parts.icon->SetText(place && place->visited && !here ? Look::Icon::tick : "");
    slot.hereSign->SetActive(here);
    parts.button->SetChosen(here);
    parts.button->SetInteractable(place);
}

void HotspotMenu::NextPage() { TurnPage(1, "NextPage"); }
void HotspotMenu::PreviousPage() { TurnPage(-1, "PreviousPage"); }

void HotspotMenu::TurnPage(int by, std::string_view method) {
    int pages = std::max(TotalPages(), 1);
    currentPage = (currentPage + by + pages) % pages;
    ShowMenu();
    GuidedSession::Get().SendClick("AppButton", GetObject(), "HotspotMenu", method);
}

void HotspotMenu::ShowPage(int page) {
    currentPage = std::clamp(page, 0, std::max(TotalPages() - 1, 0));
    ShowMenu();
}

/// In a narrow window the places stand in one column, and the pages above the ways out.
void HotspotMenu::FitWidth(float screen) {
    constexpr float margin = 24, inset = 25, leastForTwo = 600;
    Rectangle &panel = *Get<Rectangle>(), &pager = *pagePanel->Get<Rectangle>();
    float width = std::min(usualWidth, screen - 2 * margin);
    int columns = width < leastForTwo ? 1 : 2;
    float above = columns == 1 && pagePanel->Active() ? rowHeight + footer->spacing : 0;
    if (list->columns == columns && panel.SizeOffset().x == width && footer->padding.w == above) return;
    panel.SetSizeOffset({width, panel.SizeOffset().y});
    list->columns = columns;
    list->gap = {16, 4 * columns};
    list->cell = {(width - 2 * inset + list->gap.x) / float(columns) - list->gap.x, rowHeight};
    list->Get<Rectangle>()->MarkDirty();
    footer->padding.w = above;
    footer->Get<Rectangle>()->MarkDirty();
    pagePanel->GetOrAdd<LayoutElement>().ignore = columns == 1;
    if (columns == 1) pager.Pin({0.5f, 1}, {0, 0}, {pager.Get<LineLayout>()->Measure(0).preferred, rowHeight});
}

/// On a screen with a guide's tools the menu keeps to the middle as far as it covers none of them.
void HotspotMenu::LateUpdate() {
    constexpr float gap = 8;
    Rectangle& panel = *Get<Rectangle>();
    const Canvas& canvas = *GetObject().GetAbove<Canvas>(true);
    glm::vec2 aside(0);
    FitWidth(canvas.Get<Rectangle>()->Size().x);
    if (canvas.GetKind() == Canvas::Kind::Screen) {
        glm::vec2 screen = canvas.Get<Rectangle>()->Size(), rest = (screen - panel.Size()) / 2.0f - gap;
        aside = glm::max(ScreenEdges::taken * screen - rest, 0.0f);
        // Where there is no room beside them, it lies over the tools.
        for (int axis : {0, 1})
            if (aside[axis] > rest[axis]) aside[axis] = 0;
    }
    if (glm::vec2 place(-aside.x, aside.y); panel.Position() != place) panel.SetPosition(place);
}

void HotspotMenu::HideMenu() { dialog->Close(); }

/// Closes the menu on all devices: it has opened on all devices of a session, and some can't close it themselves.
void HotspotMenu::LeaveMenu() {
    if (dialog->IsShown()) GuidedSession::Get().SendClick("AppButton", GetObject(), "HotspotMenu", "HideMenu");
    HideMenu();
}

void HotspotMenu::ActivateHotspot(int slot) {
    auto index = size_t(currentPage * itemsPerPage + slot);
    if (index >= places.size()) return; // the click came from another device
    std::string nodeId = places[index].nodeId;
    LeaveMenu();
    if (nodeId != NodeState::currentNodeId) Navigator::Get().OpenPanorama(nodeId);
}

} // namespace lumora
