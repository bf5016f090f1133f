#include "streaming/station/VelaCustomHeadsetList.h"

#include "engine/base/Clock.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/Tween.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/Quiz.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/VelaLogging.h"
#include "session/LiveView.h"
#include "session/panels/AlignTools.h"
#include "session/panels/WindowsRemoteSettings.h"
#include "skin/ScreenRoom.h"
#include "state/tour/TourLists.h"
#include "streaming/station/ManualHeadsetDialog.h"
#include "streaming/station/VelaConnectionManager.h"
#include "tour/TourManager.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/widgets/ScrollingColumn.h"
#include "xr/pointing/ControllerHandler.h"

#include <algorithm>

namespace lumora {

/// How often silent headsets are looked for, in seconds.
static constexpr double listUpdateInterval = 1;
static constexpr float panelWidth = 344, fromButton = 56;
/// The place of the list's button, from the upper left.
static constexpr glm::vec2 home(24, -104);
static constexpr const char* leaveIcon = "\uF6AA";

VelaCustomHeadsetList& VelaCustomHeadsetList::Build(Rectangle& canvas, VelaConnectionManager& connection,
                                                    VelaHeadsetDiscovery& discovery, ManualHeadsetDialog& dialog) {
    auto handle = Look::AddButton("Headsets", canvas, "LiveView/Headsets", Look::Icon::watched);
    handle.place->SetAnchors({0, 1}, {0, 1}).SetPivot({0, 1}).SetPosition(home);
    handle.place->GetObject().GetOrAdd<FitContent>().width = true;
    auto& list = handle.place->GetObject().Parent()->Add<VelaCustomHeadsetList>();
    list.button = *handle.place;
    ScreenRoom::Add(*handle.place);
    list.placeInTour = home;
    list.connection = &connection;
    list.discovery = &discovery;
    list.dialog = &dialog;
    list.BuildPanel(canvas);
    handle.button->onToggle.Add(list, [&list] { list.ToggleScrollView(); });
    discovery.onHeadsetUpdated.Add(list, [&list](auto&) { list.changed = true; });
    discovery.onHeadsetRemoved.Add(list, [&list](auto&) { list.changed = true; });
    dialog.onChanged.Add(list, [&list] { list.changed = true; });
    WindowsRemoteSettings::onConnect.Add(list, [&list](auto& address, bool automatic) {
        if (!automatic) return list.ConnectTo(address);
        list.StartRoutine(list.ConnectByItself(address));
    });
    for (auto* choice : {&connection.onConnectionClosed, &LiveView::onViewBegins})
        choice->Add(list, [&list] { list.choices++; });
    // Once everything new in the node stands in its place.
    EventManager::onTourExtrasLoaded.Add(list, [&list](auto&, auto&) {
        constexpr float settles = 0.3f;
        list.After(settles, [&list] { list.MakeWayForSkin(); });
    });
    return list;
}

void VelaCustomHeadsetList::BuildPanel(Rectangle& canvas) {
    LineLayout& column = Look::AddColumn("HeadsetList", canvas, 8);
    column.padding = {8, 8, 8, 16};
    column.fillAcross = true;
    column.GetObject().Add<FitContent>().height = true;
    panel = column.Get<Rectangle>();
    panel->SetAnchors({0, 1}, {0, 1})
        .SetPivot({0, 1})
        .SetPosition({-panelWidth, home.y - fromButton})
        .SetSizeOffset({panelWidth, 0});
    Look::AddPanel(*panel);

    LineLayout& header = Look::AddRow("Header", *panel, 8);
    header.padding = {12, 0, 4, 0};
    Rectangle& top = *header.Get<Rectangle>();
    Look::TakeRest(Look::AddText("Heading", top, "LiveView/Headsets", Look::OneLine(Look::heading)).Place());
    Look::AddIconButton("Add", top, "LiveView/Add", Look::Icon::plus).button->onClick.Add(*this, [this] {
        dialog->Show();
    });
    Look::AddIconButton("Quit", top, "Quit/Leave", leaveIcon).button->onClick.Add(*this, [] {
        if (auto* tours = TourManager::Instance()) tours->ShowQuitDialog();
    });

    LineLayout& empty = Look::AddRow("Nobody", *panel, 0);
    empty.padding = header.padding;
    Look::TakeRest(Look::AddText("Words", *empty.Get<Rectangle>(), "LiveView/Nobody", Look::text, Look::mist).Place());
    nobody = empty.GetObject();
    scrollViewContent = AddScrollingColumn("View", *panel);
    panel->GetObject().SetActive(false);
}

/// Moves the button to the nearest free place, down the left edge or to the right.
void VelaCustomHeadsetList::MakeWayForSkin() {
    constexpr float step = 8;
    const Rectangle& screen = *button->GetObject().Parent()->Get<Rectangle>();
    glm::vec2 size = button->Size(), corner(screen.Local().min.x, screen.Local().Max().y - size.y);
    ScreenRoom room(*button);
    auto isFree = [&](glm::vec2 place) { return room.IsFree(screen, {corner + place, size}); };
    if (isScrollViewVisible || isFree(placeInTour)) return;
    for (float way = 0; way < screen.Size().y / 2; way += step)
        for (glm::vec2 place : {home - glm::vec2(0, way), home + glm::vec2(way, 0)})
            if (isFree(place)) {
                placeInTour = place;
                return standsInMenu ? void() : StandInTour();
            }
}

void VelaCustomHeadsetList::ToggleScrollView() {
    constexpr float transitionTime = 0.5f;
    changed = true;
    isScrollViewVisible = !isScrollViewVisible;
    if (standsInMenu) return;
    panel->GetObject().SetActive(true);
    auto hideAtEnd = [this] { panel->GetObject().SetActive(isScrollViewVisible); };
    Tween::Float(*panel, "slide", panel->Position().x, isScrollViewVisible ? button->Position().x : -panelWidth,
                 {.seconds = transitionTime, .ease = Ease::SineInOut, .done = hideAtEnd}, [this](float x) {
                     panel->SetPosition({x, panel->Position().y});
                 });
}

void VelaCustomHeadsetList::StandInTour() {
    for (auto& part : {button, panel}) part->SetAnchors({0, 1}, {0, 1}).SetPivot({0, 1});
    button->SetPosition(placeInTour).GetObject().SetActive(true);
    panel->SetPosition({isScrollViewVisible ? placeInTour.x : -panelWidth, placeInTour.y - fromButton});
}

/// The menu leaves the right edge to the list of visitors. Below that the button stands beside the guide's bar, or
/// above it where there is no room, and its own list above the button: so neither covers a tour. The settings need the
/// whole screen.
void VelaCustomHeadsetList::StandInMenu() {
    constexpr float gap = 12, fromEdge = 20;
    const Rectangle& screen = *button->GetObject().Parent()->Get<Rectangle>();
    const AlignTools* tools = AlignTools::Instance();
    const Rectangle* bar = tools ? tools->GuideBar() : nullptr;
    float free = screen.Size().x - fromEdge - button->Size().x - gap;
    bool beside = !bar || (bar->AnchorMin().x == 0 && bar->Position().x + bar->Size().x <= free);
    float below = beside ? home.x : std::max(home.x, ScreenEdges::taken.y * screen.Size().y + gap);
    button->Pin({1, 0}, {-fromEdge, below}, button->SizeOffset());
    panel->Pin({1, 0}, {-fromEdge, below + fromButton}, panel->SizeOffset());
    bool hasRoom = TourLists::currentMenu != "Settings";
    button->GetObject().SetActive(hasRoom);
    panel->GetObject().SetActive(hasRoom && isScrollViewVisible);
}

/// A question or the tour's menu may need this place: meanwhile the button and its list are hidden.
void VelaCustomHeadsetList::GiveWay() {
    constexpr double pause = 0.1;
    if (Time::UnscaledNow() < nextLook) return;
    nextLook = Time::UnscaledNow() + pause;
    const Object& own = GetObject().Parent() ? *GetObject().Parent() : GetObject();
    auto isPanel = [&](const PointerHit& hit) {
        return hit.sortingLayer == int(SortingLayer::GUI) && !hit.object->IsBelow(own);
    };
    bool isFree = !ControllerHandler::panelShown && !Quiz::Get().IsQuestionOpen();
    isFree |= std::ranges::none_of(button->WorldCorners(), [&](glm::vec3 corner) {
        return std::ranges::any_of(Pointers::Get().AllAt(corner), isPanel);
    });
    button->GetObject().SetActive(isFree);
    if (isScrollViewVisible || !isFree) panel->GetObject().SetActive(isFree);
}

void VelaCustomHeadsetList::Update() {
    bool inMenu = StateManager::IsMenu();
    if (std::exchange(standsInMenu, inMenu) && !inMenu) StandInTour();
    inMenu ? StandInMenu() : GiveWay();
    if (!panel->GetObject().ActiveInScene()) return;
    if (changed || Time::Now() - lastRefresh > listUpdateInterval) RefreshServerList();
    FitHeight();
}

void VelaCustomHeadsetList::RefreshServerList() {
    changed = false;
    lastRefresh = Time::Now();
    auto headsets = discovery->GetHeadsetsSorted();
    for (auto* button : scrollViewContent->GetObject().GetAllBelow<VelaCustomHeadsetButton>(true))
        if (std::ranges::find(headsets, button->Headset()) == headsets.end()) button->GetObject().Destroy();
    for (const std::string& headset : headsets) {
        VelaCustomHeadsetButton& button = ButtonOf(headset);
        button.GetObject().MoveToLastSibling();
        button.UpdateDisplay();
    }
    nobody->SetActive(headsets.empty());
}

VelaCustomHeadsetButton& VelaCustomHeadsetList::ButtonOf(const std::string& headset) {
    for (auto* button : scrollViewContent->GetObject().GetAllBelow<VelaCustomHeadsetButton>(true))
        if (button->Headset() == headset) return *button;
    auto& button = VelaCustomHeadsetButton::Create(*scrollViewContent, *discovery, headset);
    button.onClick.Add(*this, [this, headset] { OnHeadsetButtonClick(headset); });
    button.onEdit.Add(*this, [this, headset] {
        if (VelaCustomHeadsetInfo* known = discovery->GetHeadset(headset)) dialog->ShowForHeadset(*known);
    });
    return button;
}

/// Makes the list as high as its rows, up to the room above the guide's bar; in the menu, up to the upper edge.
void VelaCustomHeadsetList::FitHeight() {
    constexpr float header = 80, below = 130;
    float height = panel->GetObject().Parent()->Get<Rectangle>()->Size().y, from = panel->Position().y;
    float room = standsInMenu ? height - from - header - home.x : height + from - header - below;
    FitScrollingColumn(*scrollViewContent, std::max(room, 64.0f));
}

void VelaCustomHeadsetList::OnHeadsetButtonClick(const std::string& headset) {
    if (headset == connection->CurrentConnectedHeadsetId() || headset == connection->CurrentConnectingHeadsetId())
        return;
    for (const std::string& other : discovery->GetAllHeadsets())
        if (VelaCustomHeadsetInfo* known = discovery->GetHeadset(other)) known->isViewed = other == headset;
    if (VelaCustomHeadsetInfo* known = discovery->GetHeadset(headset))
        VelaLogging::Log(
            fmt::format("Connecting to headset: {} at {}:{}", known->userName, known->serverIP, known->velaServerPort),
            "VelaCustomHeadsetList");
    connection->CloseConnection();
    connection->ConnectToVelaServer(headset);
}

void VelaCustomHeadsetList::ConnectTo(const std::string& address) {
    if (!discovery->FindHeadsetByServerIP(address))
        discovery->RegisterManualHeadset(
            VelaCustomHeadsetInfo::CreateManual({address, address, preferences.velaServerPort.Get()}));
    OnHeadsetButtonClick(discovery->FindHeadsetByServerIP(address)->uniqueId);
}

/// A device without a picture would only cover the station with messages. One that has just started tells of its
/// picture with its second announcement, or with a later one where some are lost.
Routine VelaCustomHeadsetList::ConnectByItself(std::string address) {
    constexpr double untilItHasTold = 4;
    constexpr int mostLooks = 4;
    for (int look = 0, before = choices; look < mostLooks; look++) {
        co_await Seconds(untilItHasTold);
        // A picture that the guide has closed meanwhile stays closed, and a LIVE VIEW begun meanwhile stays in sight.
        if (choices != before || connection->GetConnectionState() != "Idle") co_return;
        // One address may have had several devices, or one that calls itself differently after each start.
        for (const std::string& id : discovery->GetAllHeadsets()) {
            const VelaCustomHeadsetInfo& known = *discovery->GetHeadset(id);
            bool showsPicture = known.serverIP == address && !known.isManual && discovery->IsHeadsetInteractable(id);
            if (showsPicture) co_return OnHeadsetButtonClick(id);
        }
    }
}

} // namespace lumora
