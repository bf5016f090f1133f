#include "app/Walk.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/graphics/Display.h"
#include "engine/net/Http.h"
#include "engine/scene/World.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "ui/dialogs/DialogManager.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

/// Seconds until a tour, or a node of it, must have come over a slow line.
constexpr double timeout = 120;

int CountHotspots() {
    return int(std::ranges::count_if(NodeObjects::panoObjects,
                                     [](auto& object) { return object && object->Name().starts_with("hotspot_"); }));
}

/// A node's id as the name of a file.
std::string FileName(std::string nodeId) {
    std::ranges::replace_if(
        nodeId, [](char letter) { return letter == '/' || letter == '\\' || letter == '\0'; }, '_');
    return nodeId.starts_with('.') ? "_" + nodeId : nodeId;
}

/// Nothing is seen but the signs that lie over the picture.
bool IsBlack(const Image& picture) {
    size_t lit = 0;
    for (size_t i = 0; i < picture.pixels.size(); i += 4)
        lit += picture.pixels[i] + picture.pixels[i + 1] + picture.pixels[i + 2] > 6;
    return lit * 10 < size_t(picture.width) * picture.height;
}

/// A message for a panel, as one line for the terminal.
std::string OneLine(const std::string& message) {
    std::vector<std::string> lines;
    for (auto& line : Split(message, "\n"))
        if (!Trim(line).empty()) lines.emplace_back(Trim(line));
    return Join(lines, " ");
}

} // namespace

void Walk::Awake() {
    if (options.report) {
        std::error_code ignored;
        std::filesystem::create_directories(options.report->parent_path(), ignored);
        report.open(*options.report);
        if (!report.is_open()) Problem("the report " + options.report->string() + " can not be written");
    }
    Listen();
    if (options.visits) visiting = StartRoutine(VisitNodes());
}

void Walk::Listen() {
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) {
        Write({{"event", "tour"},
               {"address", WithoutCredentials(TourState::currentTourXml)},
               {"title", TourState::open.tourDict["tour_title"]},
               {"nodes", TourState::open.eyeNodePairs.size()}});
    });
    EventManager::onTourFailed.Add(*this, [this](auto& reason) { Problem(reason); });
    EventManager::onTourNodeFailed.Add(*this, [this](auto& node, auto& reason) { Problem(node + ": " + reason); });
    EventManager::onResetPanorama.Add(*this, [this] { witnessing.Stop(); });
    EventManager::onTourBeforeNodeChanged.Add(*this, [this](auto&, auto&) { askedAt = Time::Real(); });
    EventManager::onTourTilesReady.Add(*this, [this] { tilesReadyAt = Time::Real(); });
    SplashController::onSplashScreenFinished.Add(*this, [this] {
        if (NodeState::texturesLoaded) askedAt += Time::Real() - tilesReadyAt;
    });
    EventManager::onTourExtrasLoaded.Add(*this,
                                         [this](auto& node, auto&) { witnessing = StartRoutine(Witness(node)); });
}

Routine Walk::VisitNodes() {
    // The tour opens its start node by itself.
    size_t problemsBefore = problems.size();
    co_await Until([&] { return NodeState::extrasLoaded || problems.size() > problemsBefore; }, timeout);
    co_await Until([this] { return !witnessing.Running(); });
    if (TourState::open.eyeNodePairs.empty() && problems.empty()) Problem("the tour did not open in time");

    std::vector<std::string> nodes = options.visit;
    if (nodes.empty())
        for (auto& set : TourState::open.eyeNodePairs)
            if (!shownNodes.contains(set.front())) nodes.push_back(set.front());
    if (!TourState::open.eyeNodePairs.empty())
        for (auto& node : nodes) co_await Visit(node);
    World::Get().Quit();
}

Routine Walk::Visit(std::string nodeId) {
    // One eye's node stands for both.
    if (int set = TourState::NodeSetIndex(nodeId); set >= 0) nodeId = TourState::open.eyeNodePairs[size_t(set)].front();
    if (nodeId == NodeState::currentNodeId && shownNodes.contains(nodeId)) co_return;
    size_t problemsBefore = problems.size();
    auto failed = [&] { return problems.size() > problemsBefore; };
    shownNodes.erase(nodeId);
    Navigator::Get().OpenPanorama(nodeId);
    co_await Until([&] { return shownNodes.contains(nodeId) || failed(); }, timeout);
    co_await Until([this] { return !witnessing.Running(); });
    if (!shownNodes.contains(nodeId) && !failed()) Problem(nodeId + " was not shown in time");
    // Its message has been written down, and would lie over the next picture.
    while (failed() && DialogManager::GoBack()) co_await NextFrame();
}

Routine Walk::Witness(std::string nodeId) {
    double seconds = Time::Real() - askedAt;
    co_await NextFrame();
    co_await Until(
        [] { return StateManager::fadeState == FadeState::Visible && SplashController::splashAndFadeFinished; });
    TellNode(nodeId, seconds);
    if (options.pictures) co_await TakePicture(nodeId);
    shownNodes.insert(nodeId);
}

void Walk::TellNode(const std::string& nodeId, double seconds) {
    int failed = NodeState::totalImages - NodeState::TilesShown();
    Write({{"event", "node"},
           {"node", nodeId},
           {"tiles", NodeState::totalImages},
           {"failed", failed},
           {"hotspots", CountHotspots()},
           {"ms", std::lround(seconds * 1000)}});
    if (failed > 0) Problem(fmt::format("{}: {} of {} tiles are missing", nodeId, failed, NodeState::totalImages));
}

Routine Walk::TakePicture(std::string nodeId) {
    // What fades in with the view has come by then.
    co_await Seconds(0.25);
    co_await EndOfFrame();
    Path file = *options.pictures / (FileName(nodeId) + ".png");
    auto keep = [file, picture = Display::Capture()](std::stop_token) -> std::string {
        std::string error;
        if (!WriteFile(file, EncodePng(picture), &error)) return "its picture was not kept: " + error;
        return IsBlack(picture) ? "its picture is black" : "";
    };
    JobResult<std::string> fault = co_await Workers::Run(std::move(keep));
    if (!fault || !fault->empty()) Problem(nodeId + ": " + (fault ? *fault : fault.error));
}

int Walk::Conclude() {
    if (visiting.Running()) Problem("the walk was ended before all nodes were shown");
    Write({{"event", "done"}, {"nodes", shownNodes.size()}, {"problems", problems.size()}});
    if (report.is_open() && !report) problems.push_back("the report " + options.report->string() + " is not whole");
    if (options.visits && !shownNodes.empty()) {
        fmt::print("{} {} shown.", shownNodes.size(), shownNodes.size() == 1 ? "node was" : "nodes were");
        if (options.pictures) fmt::print(" Pictures are in {}.", options.pictures->string());
        fmt::print("\n");
    }
    // Who walks by himself has been told on the screen, and has got what he asked for when a node was shown.
    bool askedForMore = options.visits || options.pictures || options.report;
    if (problems.empty() || (!askedForMore && !shownNodes.empty())) return 0;
    for (auto& problem : problems) fmt::print(stderr, "lumora: {}\n", problem);
    return 1;
}

void Walk::Problem(const std::string& text) {
    problems.push_back(OneLine(text));
    Write({{"event", "error"}, {"text", problems.back()}});
}

void Walk::Write(const Json& event) {
    if (report.is_open()) report << WriteJson(event) << std::endl;
}

} // namespace lumora
