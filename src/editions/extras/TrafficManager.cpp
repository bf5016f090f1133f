#include "editions/extras/TrafficManager.h"

#include "editions/extras/Snake.h"
#include "editions/extras/TrainModels.h"
#include "editions/extras/TrainSynchronizer.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/ports/StateManager.h"
#include "hotspots/areas/PolygonGeometry.h"
#include "library/MenuGround.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"

namespace lumora {

/// Finds a waypoint far away from the others. It is not always the farthest of all.
static size_t FindStart(const std::vector<Ref<Object>>& waypoints) {
    size_t best = 0;
    float farthest = 0;
    for (size_t i = 0; i < waypoints.size(); i++)
        if (float away = glm::distance(waypoints[i]->Position(), waypoints[best]->Position()); away > farthest) {
            farthest = away;
            best = i;
        }
    return best;
}

void TrafficManager::Awake() {
    if (!Claim(*this)) return;
    trainParent = Object::CreateInactive("Train", &GetObject());
    Object& locomotive = BuildLocomotive(*trainParent);
    std::vector<Ref<Object>> segments;
    for (int i = 0; i < std::clamp(cars, 0, 50); i++) segments.emplace_back(BuildCar(*trainParent, i));
    locomotive.Add<Snake>(std::move(segments), carSpacing);
    trainFollower = locomotive.Add<BetterWaypointFollower>(driving);
    trainFollower->isPaused = true;
    TrainSynchronizer::Build(driving.routeSpeed);
    NodeObjects::claims["traintrack"] = [manager = Ref(*this)](const Record& hotspot) {
        if (manager) manager->CreateNodeCircuit(hotspot);
    };
}

void TrafficManager::Start() {
    if (auto* circuit = MenuCircuit()) {
        circuit->ResetCircuit();
        MenuGround::scenery = circuit->GetObject();
        if (circuit->Usable()) {
            // The path is in world coordinates, so the rails must not be moved or turned with their parent.
            Object& rails = BuildRails(GetObject(), BetterWaypointFollower::DrivenWay(*circuit));
            rails.SetPosition(glm::vec3(0));
            rails.SetRotation({1, 0, 0, 0});
        }
        Follow(*circuit, 0);
    }
    menuActive = true;
}

void TrafficManager::Update() {
    if (StateManager::IsMenu() && !menuActive) {
        menuActive = true;
        auto* circuit = MenuCircuit();
        Log::Info("[Train TrafficManager Update] {} MENU circuit", circuit ? "Activate" : "No");
        circuit ? Follow(*circuit, ResumeDistance(*circuit)) : ParkTrain();
    } else if (!StateManager::IsMenu() && menuActive && nodeCircuit) {
        menuActive = false;
        Log::Info("[Train TrafficManager Update] Activate NODE circuit");
        Follow(*nodeCircuit, ResumeDistance(*nodeCircuit));
    }
    if (!trainFollower->isPaused && !trainFollower->circuit) {
        Log::Info("[Train TrafficManager Update] Circuit has been removed");
        ParkTrain();
    }
}

void TrafficManager::OnPause(bool paused) {
    if (!paused && !menuActive && nodeCircuit && TrainSynchronizer::InSession())
        Follow(*nodeCircuit, ResumeDistance(*nodeCircuit));
}

float TrafficManager::ResumeDistance(const WaypointCircuit& circuit) {
    const auto* shared = TrainSynchronizer::InSession();
    if (!shared || !circuit.Usable()) return circuit.lastPositionDistance;
    return std::fmod(*shared->currentProgress, circuit.Length());
}

void TrafficManager::Follow(WaypointCircuit& circuit, float startDistance) {
    if (!trainFollower->StartFollowing(circuit, startDistance)) return ParkTrain();
    trainParent->SetActive(true);
}

void TrafficManager::ParkTrain() {
    Log::Info("[Train TrafficManager ParkTrain] Parking train");
    trainFollower->isPaused = true;
    trainFollower->Get<Snake>()->isRunning = false;
    trainParent->SetActive(false);
}

void TrafficManager::CreateNodeCircuit(const Record& hotspot) {
    Log::Info("[Train TrafficManager CreateWaypoints] Processing waypoints");
    Object& track = Object::Create("NodeCircuit-" + NodeState::currentNodeId, GetObject());
    NodeObjects::Place(track);
    track.SetPosition(glm::vec3(0));
    track.SetRotation({1, 0, 0, 0});
    std::vector<Ref<Object>> waypoints = CreateWaypoints(hotspot, track);
    if (waypoints.empty()) return;
    if (ContainsIgnoringCase(hotspot["id"], "reverse")) std::ranges::reverse(waypoints);

    auto& circuit = track.Add<WaypointCircuit>();
    size_t start = FindStart(waypoints);
    std::ranges::rotate(waypoints, waypoints.begin() + long(start));
    circuit.startIndex = int(start);
    circuit.waypoints = std::move(waypoints);
    circuit.ResetCircuit();
    if (!circuit.Usable()) return Log::Error("[TrafficManager] The track {} has no length", hotspot["id"]);
    BuildRails(track, BetterWaypointFollower::DrivenWay(circuit));
    nodeCircuit = circuit;
    if (StateManager::IsMenu()) return;

    menuActive = false;
    Log::Info("[Train TrafficManager CreateWaypoints] Switching train to new node track: {} Length: {}", track.Name(),
              circuit.Length());
    Follow(circuit, ResumeDistance(circuit));
}

/// Puts waypoints on the floor, roughly below the area's corners. Corners above the horizon become points far away.
std::vector<Ref<Object>> TrafficManager::CreateWaypoints(const Record& hotspot, Object& track) const {
    std::vector<Ref<Object>> waypoints;
    try {
        for (auto [tilt, pan] : CollectVertices(hotspot["vertices"], hotspot["polytype"])) {
            float down = glm::radians(std::max(tilt, -90.f));
            float distance = tilt < 0 ? std::min(baseHeight / std::sin(down), maxDistance) : maxDistance;
            Object& waypoint = Object::Create("Waypoint", track);
            waypoint.SetLocalPosition(Euler(0, -pan, 0) * glm::vec3(0, baseHeight, distance));
            waypoints.emplace_back(waypoint);
        }
    } catch (const std::exception& error) {
        Log::Error("[TrafficManager] The area {} makes no track: {}", hotspot["id"], error.what());
    }
    return waypoints;
}

} // namespace lumora
