#include "session/WayHome.h"

#include "foundation/ports/StateManager.h"
#include "panorama/LoadTourData.h"
#include "session/WayToOthers.h"
#include "session/mirroring/SyncStateManager.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/NodeState.h"
#include "tour/TourManager.h"
#include "xr/devices/XRManager.h"

namespace lumora {

void WayHome::Leave() {
    returning.Stop();
    if (std::exchange(away, true)) return;
    const std::string& coming = NodeState::nodeToLoad;
    place = {.tour = TourState::tour,
             .type = TourState::currentTourType,
             .node = coming.empty() ? NodeState::currentNodeId : coming,
             .pan = WayToOthers::The().OwnPlace().Pan,
             .page = WayToOthers::OwnMenuPage(),
             .look = XRManager::The().rig.head->Rotation(),
             .viewAngle = XRManager::The().rig.centre->fieldOfView,
             .visited = TourState::visitedDict,
             .nodesVisited = SkinLoadState::nodesVisited,
             .nodesVisitOrder = SkinLoadState::nodesVisitOrder};
}

void WayHome::Return() {
    if (away && TourManager::Instance()) returning = StartRoutine(GoBack());
}

Routine WayHome::GoBack() {
    TourManager& tours = TourManager::The();
    WayToOthers::The().CallOffSearch();
    OpenPlace();
    co_await Until([] { return !TourManager::IsTourComing(); });
    bool isOpen = !NodeState::currentNodeId.empty() || !NodeState::nodeToLoad.empty();
    if (!place.page.empty()) {
        if (!StateManager::IsMenu()) tours.ShowMenu(true);
        WayToOthers::ShowMenuPage(place.page);
    } else if (isOpen && StateManager::IsMenu()) {
        tours.HideMenu();
    }
    auto stands = [] { return NodeState::extrasLoaded || NodeState::currentNodeId.empty(); };
    constexpr double longestWay = 60;
    co_await Until([stands] { return NodeState::nodeToLoad.empty() && stands(); }, longestWay);
    // The view of a watched headset ends a moment later, and then turns the head.
    if (XRManager::The().InitInProgress()) {
        co_await Until([] { return !XRManager::The().InitInProgress(); }, longestWay);
        co_await NextFrame();
    }
    if (place.page.empty() && !XRManager::vrActive) {
        XRManager::The().rig.head->SetRotation(place.look);
        XRManager::The().rig.SetFieldOfView(place.viewAngle);
    }
    SyncStateManager::The().TakeBack();
    away = false;
    WayToOthers::The().BeBack();
}

void WayHome::OpenPlace() const {
    TourManager& tours = TourManager::The();
    // Places that were only watched count as not visited.
    TourState::visitedDict = place.visited;
    SkinLoadState::SetVisits(place.nodesVisited, place.nodesVisitOrder);
    if (!(TourState::tour == place.tour)) {
        tours.CallOffLoading();
        if (place.tour) return tours.StartTourFromSession(place.tour, place.type, false, place.node, place.pan);
        LoadTourData::ResetTour();
        tours.ShowMenu(true);
    } else if (!place.node.empty() && (place.node != NodeState::currentNodeId || !NodeState::nodeToLoad.empty())) {
        tours.OpenPanoramaFromSession(place.node, place.pan);
    }
}

} // namespace lumora
