#include "app/Walk.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/graphics/Display.h"
#include "engine/scene/World.h"
#include "foundation/EventManager.h"
#include "foundation/StartupFlags.h"
#include "foundation/StateManager.h"
#include "tour/state/Navigator.h"
#include "tour/state/NodeObjects.h"
#include "tour/state/NodeState.h"
#include "tour/state/TourState.h"

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

/// Seconds until something must have come: a whole tour over a slow line, and one node of it.
constexpr double tourTimeout = 90, nodeTimeout = 90;

bool IsShown(const std::string& nodeId) {
    return NodeState::currentNodeId == nodeId && NodeState::extrasLoaded && !NodeState::nodesLoading &&
           StateManager::IsTour() && StateManager::fadeState == FadeState::Visible;
}

int CountHotspots() {
    return int(std::ranges::count_if(NodeObjects::panoObjects, [](auto& object) {
        return object && object->Name().starts_with("hotspot_");
    }));
}

/// A node's id as the name of a file.
std::string FileName(std::string nodeId) {
    std::ranges::replace_if(nodeId, [](char letter) { return letter == '/' || letter == '\\' || letter == '\0'; }, '_');
    return nodeId.starts_with('.') ? "_" + nodeId : nodeId;
}

} // namespace

void Walk::Awake() {
    if (options.report) {
        report.open(*options.report);
        if (!report) Problem("the report " + options.report->string() + " can not be written");
    }
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) {
        Write({{"event", "tour"},
               {"address", TourState::currentTourXml},
               {"title", TourState::tourDict["tour_title"]},
               {"nodes", TourState::eyeNodePairs.size()}});
    });
    EventManager::onTourBeforeNodeChanged.Add(*this, [this](const std::string& node, auto&) {
        loadingNode = node;
        loadingSeconds = 0;
    });
    EventManager::onTourNodeFailed.Add(
        *this, [this](const std::string& node, const std::string& reason) { Problem(node + ": " + reason); });
    if (options.visits) StartRoutine(VisitNodes());
}

void Walk::Update() {
    if (loadingNode.empty()) return;
    bool waitsForSplash = NodeState::texturesLoaded && !SplashController::splashFinished;
    if (NodeState::nodesLoading && !waitsForSplash) loadingSeconds += Time::UnscaledDelta();
    if (IsShown(loadingNode)) {
        TellNode(loadingNode);
        shownNode = std::exchange(loadingNode, {});
    }
}

void Walk::OnQuit() {
    Write({{"event", "done"}, {"problems", problems.size()}});
}

Routine Walk::VisitNodes() {
    co_await Until([this] { return !TourState::eyeNodePairs.empty() || !problems.empty(); }, tourTimeout);
    if (TourState::eyeNodePairs.empty()) {
        if (problems.empty()) Problem("the tour did not open");
    } else {
        // The tour opens its start node by itself.
        co_await Until([this] { return !shownNode.empty() || !problems.empty(); }, nodeTimeout);
        for (auto& node : NodesToVisit()) co_await Visit(node);
    }
    World::Get().Quit(problems.empty() ? 0 : 1);
}

std::vector<std::string> Walk::NodesToVisit() {
    if (!options.visit.empty()) return options.visit;
    std::vector<std::string> nodes;
    for (auto& set : TourState::eyeNodePairs) nodes.push_back(set.front());
    return nodes;
}

Routine Walk::Visit(std::string nodeId) {
    size_t problemsBefore = problems.size();
    if (!IsShown(nodeId)) {
        shownNode.clear();
        Navigator::Get().OpenPanorama(nodeId);
        co_await Until([&] { return shownNode == nodeId || problems.size() > problemsBefore; }, nodeTimeout);
    }
    if (shownNode != nodeId) {
        if (problems.size() == problemsBefore) Problem(nodeId + " was not shown in time");
        co_return;
    }
    if (options.pictures) {
        // What fades in with the view has come by then.
        co_await Seconds(0.5);
        co_await EndOfFrame();
        TakePicture(nodeId);
    }
}

void Walk::TellNode(const std::string& nodeId) {
    int failed = NodeState::imagesLoadErrors - NodeState::imagesLoadFixes;
    Write({{"event", "node"},
           {"node", nodeId},
           {"tiles", NodeState::totalImages},
           {"failed", failed},
           {"hotspots", CountHotspots()},
           {"ms", std::lround(loadingSeconds * 1000)}});
    if (failed > 0) Problem(fmt::format("{}: {} of {} tiles are missing", nodeId, failed, NodeState::totalImages));
}

void Walk::TakePicture(const std::string& nodeId) {
    std::string error;
    Path file = *options.pictures / (FileName(nodeId) + ".png");
    if (!WriteFile(file, EncodePng(Display::Capture()), &error)) Problem("no picture of " + nodeId + ": " + error);
}

void Walk::Problem(const std::string& text) {
    problems.push_back(text);
    Write({{"event", "error"}, {"text", text}});
}

void Walk::Write(const Json& event) {
    if (report.is_open()) report << WriteJson(event) << std::endl;
}

} // namespace lumora
