/*
 * Follows a tour as it is shown, writes what happens to a report, and on request visits the nodes
 * by itself, opens their marks and takes pictures. Listen connects the program's events: a loaded
 * node starts Witness, which waits until the view is complete, tells the report, and then sets
 * shownNodes and lastShown. VisitNodes drives from the other side, through Visit and GoTo, and
 * waits for those two to change. Faults go through Problem, and the growing list of problems also
 * ends the waits for a node. Conclude turns that list into the exit code.
 */
#include "app/Walk.h"

#include "app/WalkMarks.h"
#include "app/WalkSkin.h"
#include "editions/workshop/SelfTest.h"
#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/graphics/Display.h"
#include "engine/net/Http.h"
#include "engine/scene/World.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Consent.h"
#include "learning/quiz/QuizManager.h"
#include "media/films/SkyboxVideoManager.h"
#include "media/models/ModelLoader.h"
#include "media/models/SkyboxLightingManager.h"
#include "skin/SkinGlobals.h"
#include "skin/reading/AuthoredElements.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/ComingTours.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/web/PageFrame.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

/// In seconds: the limit for a tour, or a node of it, to load over a slow connection.
constexpr double timeout = 120;
/// In seconds: the limit for a tour to be opened at all, since there is no user to choose one.
constexpr double choosing = 15;

// Adds up three sources: picture objects whose names start with "hotspot_", models whose data has
// an "x_mode", and the children of the skin's holder, which may be null.
int CountHotspots() {
    auto isMark = [](auto& object) { return object && object->Name().starts_with("hotspot_"); };
    size_t ofSkin = SkinGlobals::HotspotHolder ? SkinGlobals::HotspotHolder->Children().size() : 0;
    auto isHotspot = [](auto* model) { return model->hotspotData.Has("x_mode"); };
    auto models = std::ranges::count_if(ModelLoader::Controllers(), isHotspot);
    return int(std::ranges::count_if(NodeObjects::panoObjects, isMark) + models) + int(ofSkin);
}

/// Whether the view itself is black: only the signs over the picture may be visible.
bool IsBlack(const Image& picture) {
    // A pixel is lit when its colours add up to more than 6, so (2, 2, 2) is still black; the
    // fourth value is left out. The picture is black when less than a tenth is lit: below 50000
    // pixels at 1000 by 500.
    size_t lit = 0;
    for (size_t i = 0; i < picture.pixels.size(); i += 4)
        lit += picture.pixels[i] + picture.pixels[i + 1] + picture.pixels[i + 2] > 6;
    return lit * 10 < size_t(picture.width) * picture.height;
}

/// Whether a page of the node or of the skin is still on its way.
bool IsPageLoading() {
    return std::ranges::any_of(World::Get().All<PageFrame>(), [](PageFrame* frame) {
        return frame->GetState() == PageFrame::State::Loading && frame->GetObject().ActiveInScene();
    });
}

/// A message for a panel, as one line for the terminal.
std::string OneLine(const std::string& message) {
    std::vector<std::string> lines;
    // Blank lines are dropped and the others trimmed: "No network", an empty line and " Try again"
    // become "No network Try again".
    for (auto& line : Split(message, "\n"))
        if (!Trim(line).empty()) lines.emplace_back(Trim(line));
    return Join(lines, " ");
}

} // namespace

void Walk::Awake() {
    if (options.report) {
        std::error_code ignored;
        // A failure here is ignored, because opening the file then fails too and is told as a
        // problem.
        std::filesystem::create_directories(options.report->parent_path(), ignored);
        report.open(*options.report);
        if (!report.is_open()) Problem("the report " + options.report->string() + " can not be written");
    }
    // Comes before the walk starts, so that the first events of the tour find their handlers.
    Listen();
    if (options.visits) visiting = StartRoutine(VisitNodes());
}

void Walk::Listen() {
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) {
        Write({{"event", "tour"},
               {"address", WithoutSecrets(TourState::currentTourXml)},
               {"title", TourState::open.tourDict["tour_title"]},
               {"nodes", TourState::open.eyeNodePairs.size()}});
    });
    EventManager::onTourFailed.Add(*this, [this](auto& reason) { Problem(reason); });
    EventManager::onTourNodeFailed.Add(*this, [this](auto& node, auto& reason) {
        // With this, TellNode does not report the missing tiles again, Witness accepts a black
        // picture, and Visit recognises a start node that has failed.
        lastFailed = node;
        Problem(node + ": " + reason);
    });
    EventManager::onAuthorError.Add(*this, [this](auto& text) {
        const std::string& node = NodeState::currentNodeId;
        // The same text counts once per node. A mistake goes to the report and not to the
        // problems, so it does not change the exit code.
        if (!report.is_open() || !mistakes.insert({node, text}).second) return;
        Json event{{"event", "mistake"}, {"text", text}};
        if (!node.empty()) event["node"] = node;
        Write(event);
    });
    ListenToMedia(*this);
    ListenToQuiz(*this, [this](const Json& event) { Write(event); });
    // The place is being left: a witness that still waits would tell about a node that is no
    // longer shown.
    EventManager::onResetPanorama.Add(*this, [this] { witnessing.Stop(); });
    EventManager::onTourBeforeNodeChanged.Add(*this, [this](auto&, auto&) { askedAt = Time::Real(); });
    EventManager::onTourTilesReady.Add(*this, [this] { tilesReadyAt = Time::Real(); });
    SplashController::onSplashScreenFinished.Add(*this, [this] {
        // Takes the time between the tiles being ready and the end of the splash out of the
        // measurement: asked at 10, ready at 12 and splash over at 15 moves askedAt to 13.
        if (NodeState::texturesLoaded) askedAt += Time::Real() - tilesReadyAt;
    });
    EventManager::onTourExtrasLoaded.Add(*this,
                                         [this](auto& node, auto&) { witnessing = StartRoutine(Witness(node)); });
}

Routine Walk::AwaitSelfTests() {
    co_await Frames(2);
    // That is 600 seconds for the tests together. A test that is not over by then becomes a
    // problem below.
    co_await Until(SelfTest::AllOver, 5 * timeout);
    if (SelfTest::Results().empty()) Problem("no self-test stands in the scene");
    for (auto& result : SelfTest::Results()) {
        if (!result.over) Problem(result.test + ": it did not end in time");
        for (auto& failure : result.failures) Problem(result.test + ": " + failure);
    }
}

Routine Walk::VisitNodes() {
    if (LumoraConfig::Get().enableRuntimeTests) {
        co_await AwaitSelfTests();
        if (options.tour.empty()) {
            World::Get().Quit();
            co_return;
        }
    }
    // Counted after the self-tests, so that their failures are not taken for a failure of the
    // tour.
    size_t problemsBefore = problems.size();
    auto failed = [&] { return problems.size() > problemsBefore; };
    // In a session the guide may open the tour at any time.
    if (!Customization::Get().appSettings.allowNetworking) {
        auto opens = [&] { return !TourState::currentTourXml.empty() || failed(); };
        // Its package may still have to be installed.
        co_await Until([&] { return ComingTours::folders.empty() || opens(); }, 5 * timeout);
        co_await Until(opens, choosing);
        if (TourState::currentTourXml.empty() && !failed())
            Problem(Consent::IsMissing()
                        ? "this edition starts nothing before its user has agreed to its policy: start "
                          "it in a window once, and agree"
                        : "no tour was named, and this edition opens none");
    }
    // The tour opens its start node by itself.
    co_await Until([&] { return !shownNodes.empty() || failed(); }, timeout);
    // Witness adds a node to shownNodes before it answers the questions there, so the walk waits
    // for its end too.
    co_await Until([this] { return !witnessing.Running(); }, timeout);
    if (TourState::open.eyeNodePairs.empty() && problems.empty()) Problem("the tour did not open in time");

    std::vector<std::string> nodes = options.visit;
    // The list made here leaves out what has been shown already, so the marks of the start node
    // are opened first. For nodes in the list, Visit does that.
    if (nodes.empty()) {
        if (options.open && !shownNodes.empty()) co_await OpenMarks();
        for (auto& set : TourState::open.eyeNodePairs)
            if (!shownNodes.contains(set.front())) nodes.push_back(set.front());
    }
    if (!TourState::open.eyeNodePairs.empty())
        for (auto& node : nodes) co_await Visit(node);
    World::Get().Quit();
}

Routine Walk::Visit(std::string nodeId) {
    // In a set for both eyes, the first eye's node stands for both.
    if (int set = TourState::NodeSetIndex(nodeId); set >= 0) nodeId = TourState::open.eyeNodePairs[size_t(set)].front();
    // The start node has failed already when the walk begins, and there was no other one to go back to.
    if (nodeId == lastFailed && nodeId == NodeState::currentNodeId) co_return;
    // A node that is on view and already witnessed is not opened again.
    if (nodeId != NodeState::currentNodeId || !shownNodes.contains(nodeId)) co_await GoTo(nodeId);
    if (options.open && nodeId == NodeState::currentNodeId && shownNodes.contains(nodeId)) co_await OpenMarks();
}

Routine Walk::GoTo(std::string nodeId) {
    size_t problemsBefore = problems.size();
    auto failed = [&] { return problems.size() > problemsBefore; };
    // Cleared first, or the name of the previous node would end the wait below at once.
    lastShown.clear();
    Navigator::Get().OpenPanorama(nodeId);
    co_await Until([&] { return !lastShown.empty() || failed(); }, timeout);
    co_await Until([this] { return !witnessing.Running(); }, timeout);
    if (lastShown.empty() && !failed()) Problem(nodeId + " was not shown in time");
    // Arriving at another node than the one asked for is no problem, but worth a note in the
    // report.
    if (!lastShown.empty() && lastShown != nodeId && !failed())
        Write({{"event", "note"}, {"text", nodeId + " leads on to " + lastShown}});
    // The message of the failure was noted, and would cover the next picture.
    while (failed() && DialogManager::GoBack()) co_await NextFrame();
}

Routine Walk::LookAtModels() {
    std::string nodeId = NodeState::currentNodeId;
    auto all = ModelLoader::Controllers();
    // Walks over a copy, since the list can change while the routine waits; a model that has gone
    // by then is skipped.
    for (auto& model : std::vector<Ref<ModelController>>(all.begin(), all.end())) {
        if (!model) continue;
        std::string id = model->hotspotData["id"];
        // A model without a modelParent counts as not shown, and the messages on the screen are
        // then closed before the next one.
        bool shown = bool(model->modelParent);
        if (shown) TurnViewTo(LookRotation(model->Middle() - NodeObjects::rig->Position()));
        if (options.pictures) co_await TakePicture(NameInNode(nodeId, id), false);
        Write({{"event", "opened"}, {"node", nodeId}, {"hotspot", id}, {"kind", "model"}, {"shown", shown}});
        while (!shown && DialogManager::GoBack()) co_await NextFrame();
    }
}

std::string Walk::NameInNode(const std::string& nodeId, const std::string& id) {
    // The first "door" in the node "hall" becomes "hall.door", the second "hall.door-2". Models,
    // marks and skin hotspots share the counts, which OpenMarks clears at its start.
    int number = ++marksSeen[id];
    return fmt::format("{}.{}{}", nodeId, id, number > 1 ? fmt::format("-{}", number) : "");
}

Routine Walk::OpenMarks() {
    std::string nodeId = NodeState::currentNodeId;
    marksSeen.clear();
    co_await FetchSounds(timeout);
    co_await LookAtModels();
    for (Ref<HotspotVR> mark : MarksThatShowMore()) {
        if (!mark) continue;
        // Copied now, because the mark may be gone once it has been opened.
        std::string id = mark->hotspotId, kind(KindShownBy(*mark));
        bool shown = false;
        co_await OpenMark(mark, &shown, timeout);
        if (options.pictures) co_await TakePicture(NameInNode(nodeId, id), false);
        Write({{"event", "opened"}, {"node", nodeId}, {"hotspot", id}, {"kind", kind}, {"shown", shown}});
        co_await CloseMark(mark);
    }
    for (std::string id : SkinHotspotsThatShowMore()) {
        // A skin hotspot can lead to another node; the remaining ones belong to the node that was
        // left.
        if (nodeId != NodeState::currentNodeId) co_return;
        // The captures live in this lambda and not in the coroutine it starts, so it has to
        // outlive that coroutine. Awaiting PressSkinHotspot below keeps it in place.
        auto tell = [this, nodeId, id](bool shown) -> Routine {
            if (options.pictures) co_await TakePicture(NameInNode(nodeId, id), false);
            Write({{"event", "opened"}, {"node", nodeId}, {"hotspot", id}, {"kind", "skin"}, {"shown", shown}});
        };
        co_await PressSkinHotspot(id, tell, timeout);
    }
}

Routine Walk::Witness(std::string nodeId) {
    // Taken before any waiting, so the time for films, models and pages is not part of it.
    double seconds = Time::Real() - askedAt;
    co_await NextFrame();
    // This wait has no limit of its own; VisitNodes and GoTo give up on it after theirs.
    co_await Until(
        [] { return StateManager::fadeState == FadeState::Visible && SplashController::splashAndFadeFinished; });
    if (auto* films = SkyboxVideoManager::Instance()) {
        Ref<VideoPlayer> film = films->PanoMediaPlayer();
        co_await Until([film] { return !film || !film->IsOpen() || film->ShownTime(); }, timeout);
    }
    co_await Until(
        [] {
            return !ModelLoader::IsLoading() && !SkyboxLightingManager::The().IsLoading() && !IsPageLoading() &&
                   !AwaitsPinnedPicture();
        },
        timeout);
    TellNode(nodeId, seconds);
    // An empty shownNodes marks the first node, so later nodes do not tell the skin's elements
    // again.
    if (SkinLoadState::skinLoaded && shownNodes.empty()) {
        // Skins show their controls with timers and fades of their own.
        if (options.pictures || options.open) co_await Seconds(1.5);
        if (report.is_open()) co_await TellElements();
    }
    // Where the next place has failed, the view comes back to one that has its picture.
    if (options.pictures && !(NodeState::cameBack && shownNodes.contains(nodeId))) {
        co_await CloseMessages();
        co_await TakePicture(nodeId, nodeId != lastFailed);
    }
    if (shownNodes.empty())
        for (auto& [question, answer] : answers)
            if (!QuizManager::The().questions.ContainsId(question))
                Problem(fmt::format("--answers: the tour has no question \"{}\"", question));
    // Stands after the checks above, which rely on shownNodes being empty at the first node.
    // Setting lastShown tells GoTo that a node has arrived.
    shownNodes.insert(nodeId);
    lastShown = nodeId;
    auto keepResult = [this, nodeId](std::string id) -> Routine {
        if (options.pictures) co_await TakePicture(nodeId + "." + id + ".result", false);
    };
    co_await AnswerQuestions(answers, keepResult, [this](std::string problem) { Problem(problem); });
}

void Walk::TellNode(const std::string& nodeId, double seconds) {
    // With 24 images expected and 22 shown, 2 have failed. The event carries this number even for
    // a node that has failed as a whole.
    int failed = NodeState::totalImages - NodeState::TilesShown();
    Write({{"event", "node"},
           {"node", nodeId},
           {"tiles", NodeState::totalImages},
           {"failed", failed},
           {"hotspots", CountHotspots()},
           {"ms", std::lround(seconds * 1000)}});
    if (nodeId == lastFailed) return; // That is a problem already.
    if (NodeState::totalImages == 0 && !NodeState::panoramaVideo) Problem(nodeId + ": it has no picture");
    if (failed > 0) Problem(fmt::format("{}: {} of {} tiles are missing", nodeId, failed, NodeState::totalImages));
}

Routine Walk::TellElements() {
    using Picture = SkinElementSubComponent::PictureState;
    auto loading = [](auto& element) { return element.picture == Picture::Loading; };
    co_await Until([&] { return std::ranges::none_of(AuthoredElements(), loading); }, timeout);
    // Rounds to hundredths as a double, so 12.3456 is written as 12.35 and not with the long tail
    // of a float.
    auto rounded = [](float pixels) { return std::round(double(pixels) * 100) / 100; };
    for (auto& [id, type, corner, size, picture, logic] : AuthoredElements()) {
        Json line{{"event", "element"},
                  {"id", id},
                  {"type", type},
                  {"box", {rounded(corner.x), rounded(corner.y), rounded(size.x), rounded(size.y)}}};
        // An element whose picture still loads when the time is up is told as failed.
        if (picture != Picture::None) line["picture"] = picture == Picture::Shown ? "shown" : "failed";
        if (!logic.empty()) line["logic"] = logic;
        Write(line);
    }
}

// The same name gets the same file again, so a later picture replaces the earlier one. Different
// names that become equal are numbered: "a/b" takes a_b.png, and "a:b" stays apart, but "a_b"
// after it takes a_b-2.png.
const std::string& Walk::FileOf(const std::string& name) {
    auto [entry, isNew] = files.try_emplace(name);
    if (!isNew) return entry->second;
    // No file name starts with a dot, and separators are replaced below: "../x" becomes "_.._x",
    // which lies directly in the folder for pictures.
    std::string plain = name.starts_with('.') ? "_" + name : name;
    std::ranges::replace_if(
        plain, [](char letter) { return letter == '/' || letter == '\\' || letter == '\0'; }, '_');
    std::string file = plain + ".png";
    for (int number = 2; !filesTaken.insert(file).second; number++) file = fmt::format("{}-{}.png", plain, number);
    return entry->second = file;
}

// Needs options.pictures to be set, which the callers check.
Routine Walk::TakePicture(std::string name, bool mustBeLit) {
    // By now, the things that fade in with the view are visible.
    co_await Seconds(0.25);
    co_await EndOfFrame();
    Path file = *options.pictures / FileOf(name);
    // The capture happens here, while the lambda is made, and so at the end of the frame.
    // Encoding, writing and the test for black are left to a worker, and the lambda holds no
    // pointer to this object.
    auto keep = [file, mustBeLit, picture = Display::Capture()](std::stop_token) -> std::string {
        Failure error;
        if (!WriteFile(file, EncodePng(picture), &error)) return "its picture was not kept: " + error.ForLog();
        return mustBeLit && IsBlack(picture) ? "its picture is black" : "";
    };
    JobResult<std::string> fault = co_await Workers::Run(std::move(keep));
    if (!fault || !fault->empty()) Problem(name + ": " + (fault ? *fault : fault.error.ForLog()));
}

int Walk::Conclude() {
    if (visiting.Running()) Problem("the walk was ended before all nodes were shown");
    Write({{"event", "done"}, {"nodes", shownNodes.size()}, {"problems", problems.size()}});
    // Added straight to the list, since Problem would write to the very report that has failed.
    // The count in the "done" event leaves it out.
    if (report.is_open() && !report) problems.push_back("the report " + options.report->string() + " is not whole");
    if (options.visits && !shownNodes.empty()) {
        fmt::print("{} {} shown.", shownNodes.size(), shownNodes.size() == 1 ? "node was" : "nodes were");
        if (options.pictures) fmt::print(" Pictures are in {}.", options.pictures->string());
        fmt::print("\n");
    }
    // A user who has walked through the tour was told about problems on the screen, and the tour was shown: so the run
    // counts as a success.
    bool askedForMore = options.visits || options.pictures || options.report || options.answers;
    // With none of the four options, one shown node is enough for 0, whatever the problems.
    // Otherwise a single problem gives 1.
    if (problems.empty() || (!askedForMore && !shownNodes.empty())) return 0;
    for (auto& problem : problems) fmt::print(stderr, "lumora: {}\n", problem);
    return 1;
}

// The longer list also ends the waits in VisitNodes and GoTo, which compare its size with an
// earlier one.
void Walk::Problem(const std::string& text) {
    problems.push_back(OneLine(text));
    Write({{"event", "error"}, {"text", problems.back()}});
}

void Walk::Write(const Json& event) {
    // The flush after each event keeps the lines written so far if the program ends abruptly.
    if (report.is_open()) report << WriteJson(event) << std::endl;
}

} // namespace lumora
