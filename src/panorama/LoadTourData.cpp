#include "panorama/LoadTourData.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/System.h"
#include "engine/base/Workers.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/values/ViewAngles.h"
#include "hotspots/marks/HotspotDecorations.h"
#include "media/sound/AudioManager.h"
#include "panorama/CubeBuilder.h"
#include "panorama/DefaultHotspots.h"
#include "panorama/NodeExtras.h"
#include "panorama/NodeStart.h"
#include "panorama/NodeView.h"
#include "panorama/QuadHandler.h"
#include "panorama/Sights.h"
#include "panorama/TagHandler.h"
#include "panorama/TileMemory.h"
#include "panorama/WebElement.h"
#include "panorama/decor/EffectsManager.h"
#include "skin/SkinGlobals.h"
#include "skin/reading/SkinHotspots.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinTriggers.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "ui/canvases/Fades.h"
#include "ui/dialogs/ErrorManager.h"
#include "ui/dialogs/LoadingIndicator.h"
#include "ui/dialogs/ViewMessage.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

/// In seconds: tiles that have not come by then are not waited for.
constexpr double nodeLoadingTimeout = 60;
/// In seconds: the view opens after this time even if the skin is not ready.
constexpr double fadeInReadyTimeout = 10;
/// The pause between two requests to a server that could not be reached.
constexpr double missingTilesPause = 10;

using Nodes = std::vector<std::string>;

bool SkinsAllowed() { return Customization::Get().appSettings.allowSkin; }

/// Whether the server has left the first tiles without an answer. Few tiles are requested at once, and then the others
/// are not tried.
bool NobodyAnswers() {
    return NodeState::imagesLoaded > 0 && NodeState::TilesShown() == 0 &&
           std::ranges::any_of(CubeBuilder::Tiles(), &QuadHandler::Unanswered);
}

std::string Text(std::string_view term, const std::vector<std::string>& arguments = {}) {
    return LanguageTools::GetTranslation(term, {}, arguments);
}

void ForgetPictures() {
    if (auto* memory = TileMemory::Instance()) memory->Forget();
}

/// The eye that sees the pictures of a set's first node.
Eye FirstEye(const Nodes& nodes) {
    return nodes.size() > 1 || TourState::NodeValues(nodes.front())["stereo"] == "1" ? Eye::Left : Eye::Both;
}

/// Whether node and skin are ready to be seen.
bool RevealReady() {
    if (NodeState::nodesLoading) return false;
    if (!SkinsAllowed() || SkinLoadState::skinLoadingError) return true;
    return SkinLoadState::skinLoaded && !SkinLoadState::skinLoadingTextures;
}

} // namespace

void LoadTourData::Awake() {
    if (!Claim(*this)) return;
    preferences.showCompass.onChange.Add(*this, [](Scope scope) {
        if (scope == Scope::Global && NodeState::tourLoaded) HotspotCompass::Create();
    });
    if (auto* devices = XRManager::Instance())
        devices->xrActiveStateChange.Add(*this, [this](bool active) {
            if (active && !closedRightEye.empty()) openingRightEye = StartRoutine(OpenRightEye());
        });
}

void LoadTourData::OpenPanorama(const std::string& nodeId, const std::string& targetPan, bool forceQuadReload,
                                PanoramaCaller caller) {
    if (auto* loader = Instance()) loader->Open({nodeId, targetPan, forceQuadReload, caller});
}

void LoadTourData::Open(const Request& request) {
    if (changingNode) {
        // The next load begins in the next frame, when this one is over: nodes that lead on by themselves may do so in
        // a circle.
        fading.Stop();
        fading = StartRoutine([this, request]() -> Routine {
            co_await NextFrame();
            Open(request);
        });
        return;
    }
    if (GuideComesFirst(request)) return;
    if (TourState::NodeSetIndex(request.nodeId) < 0) {
        RefuseUnknown(request);
        return;
    }
    if (!NodeState::currentNodeId.empty()) {
        SkinEvents::InvokeEvent("reload");
        SkinEvents::InvokeActionSource("reload");
    }
    fading.Stop();
    loading.Stop();
    NodeState::AskFor(request.nodeId);
    bool fades = Customization::Get().appGraphics.addPanoramaFadeOutTime && StateManager::fadeState != FadeState::Black;
    if (fades && !KeepsCube(request))
        fading = StartRoutine(LoadAfterFade(request));
    else
        LoadPanorama(request);
}

/// Whether the request must be dropped: the session moves a device that is led, and its user's own requests would only
/// interfere.
bool LoadTourData::GuideComesFirst(const Request& request) const {
    SessionStatus session = GuidedSession::Get().Status();
    if (request.caller != PanoramaCaller::User || !session.joined) return false;
    if (!session.viewing && !session.following && !session.locked) return false;
    if (session.repeating) return true;                                            // the session opens the node too
    if (GuidedSession::Unsent::Now() == GuidedSession::Reach::ByTour) return true; // nobody here has asked for it
    Log::Warning("[LoadTourData] Node {} stays closed: the guide leads this device", request.nodeId);
    ViewMessage::ShowMessageAfterLoad(Text("Place/GuideLeads"), 3);
    return true;
}

bool LoadTourData::KeepsCube(const Request& request) const {
    return !request.forceQuadReload && NodeState::texturesLoaded && !NodeState::TilesMissing() &&
           CubeBuilder::SameInputImage(request.nodeId, NodeState::currentNodeId);
}

Routine LoadTourData::LoadAfterFade(Request request) {
    float seconds = Customization::Get().appGraphics.panoramaFadeBlackDuration;
    FadeToBlack(seconds, 0, "pano");
    AudioManager::FadeOutBackgroundAudio(seconds);
    co_await Seconds(seconds);
    LoadPanorama(request);
}

void LoadTourData::LoadPanorama(const Request& request) {
    int nodeSet = TourState::NodeSetIndex(request.nodeId);
    const Nodes nodes = TourState::open.eyeNodePairs[static_cast<size_t>(nodeSet)];
    const std::string& node = nodes.front();
    struct Changing {
        bool& flag;
        ~Changing() { flag = false; }
    } changing{changingNode = true};
    EventManager::onTourBeforeNodeChanged(node, request.targetPan);

    bool keepCube = KeepsCube(request);
    if (!keepCube && !StateManager::IsMenu()) FadeToBlack(0, 0, NodeState::tourLoaded ? "pano" : "");
    std::string previousNode = request.comesBack ? seen.previousNode : NodeState::previousTourNode;
    // Opening the same node again is no new step on the user's way.
    if (!keepCube && !request.comesBack && node != NodeState::currentNodeId) previousNode = NodeState::currentNodeId;
    Log::Info("[LoadTourData] Loading node {}{}", node, keepCube ? " with the pictures that are shown" : "");
    NodeView::Remember();
    NodeState::Begin(node, nodeSet, previousNode, request.targetPan, request.comesBack);
    StateManager::tourLoadPhase = TourLoadPhase::LoadingPanorama;

    ResetPanorama(keepCube);
    for (auto& id : nodes) TagHandler::ActivateTags(Scope::Pano, TourState::NodeValues(id)["userdata_tags"], id);
    SkinLoadState::CountVisit(node);
    SkinPlaceholders::SetNodePlaceholders(node);
    if (SkinsAllowed()) SkinTriggers::SetTriggerData(node);

    if (request.forceQuadReload) ForgetPictures();
    if (!keepCube) LoadNodes(nodes);
    NodeExtras::CreateImages(nodes);
    GuidedSession::Get().UpdatePlayerPano(TourState::currentTourXml, node, request.targetPan);
    EventManager::onTourNodeChanged(node, TourState::NodeValues(node)["userdata_title"]);
    loading = StartRoutine(ShowWhenLoaded(request, keepCube));
}

/// Removes the things of the old node, and its pictures unless the new node shows the same ones.
void LoadTourData::ResetPanorama(bool keepCube) {
    hotspots.Stop();
    if (!keepCube) {
        openingRightEye.Stop();
        closedRightEye.clear();
        NodeState::ForgetTiles();
        CubeBuilder::ResetCube();
    }
    NodeObjects::DestroyPlaced();
    SkinGlobals::ResetHotspots();
    TagHandler::ResetTags();
    EventManager::onResetPanorama();
}

void LoadTourData::LoadNodes(const Nodes& nodes) {
    StateManager::tourLoadPhase = TourLoadPhase::LoadingNodes;
    SkinTriggers::FireTileLoadingStarted();
    LoadingIndicator::Show();
    Eye eye = FirstEye(nodes);
    CubeBuilder::LoadNodeImages(nodes.front(), eye);
    if (eye == Eye::Both) return;
    if (XRManager::vrActive)
        CubeBuilder::LoadNodeImages(nodes.back(), Eye::Right);
    else
        closedRightEye = nodes.back();
}

Routine LoadTourData::OpenRightEye() {
    // Until all pictures for the right eye have come, it sees the left eye's.
    auto left = CubeBuilder::Tiles();
    std::vector<Ref<QuadHandler>> lent(left.begin(), left.end());
    for (auto& tile : lent) tile->GetObject().SetLayer(Layer::BothEyes);
    CubeBuilder::LoadNodeImages(std::exchange(closedRightEye, {}), Eye::Right);
    co_await Until([] { return NodeState::imagesLoaded >= NodeState::totalImages; }, nodeLoadingTimeout);
    for (auto& tile : lent)
        if (tile) tile->GetObject().SetLayer(Layer::LeftEye);
    if (!loading.Running()) loading = StartRoutine(AskForMissingTiles());
}

Routine LoadTourData::ShowWhenLoaded(Request request, bool keptCube) {
    double start = Time::UnscaledNow();
    co_await Until([] { return NodeState::imagesLoaded >= NodeState::totalImages || NobodyAnswers(); },
                   nodeLoadingTimeout);
    bool nothing = NodeState::TilesShown() == 0 && (NodeState::totalImages > 0 || !TourState::HasMedia(request.nodeId));
    bool left = false;
    if (nothing) co_await LeaveDark(request, left);
    if (left) co_return;
    if (!nothing && NodeState::TilesMissing()) {
        Log::Error("[LoadTourData] {}", NodeState::imagesLoadError);
        const Nodes& nodes = TourState::open.eyeNodePairs[size_t(NodeState::currentNodeSetIndex)];
        CubeBuilder::FillGaps(nodes.front(), FirstEye(nodes));
        if (FirstEye(nodes) == Eye::Left) CubeBuilder::FillGaps(nodes.back(), Eye::Right);
    }
    Log::Info("[LoadTourData] {} of {} tiles after {:.3f} s", NodeState::TilesShown(), NodeState::totalImages,
              Time::UnscaledNow() - start);
    NodeState::ShowTiles();
    TourState::AddVisited(TourState::currentTourXml, NodeState::currentNodeSetIndex);
    EventManager::onTourTilesReady();
    if (!keptCube) SkinTriggers::FireTileLoadingEnded();

    co_await Until([] { return SplashController::splashFinished; });
    // The first node's own scripts may lead on to one that is not there or fails: then the user stays in this one.
    if (seen.node.empty()) NoteSeen(request.nodeId);
    LoadExtras();
    auto whole = [this] { return RevealReady() && !hotspots.Running(); };
    co_await Until(whole, fadeInReadyTimeout);
    if (!whole())
        Log::Error("[LoadTourData] The skin is not ready after {} s, the view opens without it", fadeInReadyTimeout);
    co_await NextFrame();
    LoadingIndicator::Hide();
    NoteSeen(request.nodeId);
    FadeFromBlack(keptCube ? 0 : Customization::Get().appGraphics.panoramaFadeBlackDuration);
    AudioManager::ActivateNodeAudio(Customization::Get().appGraphics.backgroundAudioFadeTime);
    co_await AskForMissingTiles();
}

void LoadTourData::NoteSeen(const std::string& node) {
    seen = {node, NodeState::previousTourNode, SkinLoadState::nodesVisited, SkinLoadState::nodesVisitOrder};
}

/// Places the things that need the tiles in their places.
void LoadTourData::LoadExtras() {
    StateManager::tourLoadPhase = TourLoadPhase::LoadingExtras;
    const Nodes nodes = TourState::open.eyeNodePairs[static_cast<size_t>(NodeState::currentNodeSetIndex)];
    const std::string& node = nodes.front();
    NodeExtras::CreatePanoVideos(nodes);
    NodeExtras::CreateVideos(nodes);
    WebElement::CreateWebElements(nodes);
    EffectsManager::CreateLensFlares(nodes);
    EffectsManager::ActivateEffects();
    NodeView::Level(nodes.back());
    NodeView::Open(node, NodeState::targetNodePan);
    HotspotCompass::Create();

    NodeState::Open();
    SkinTriggers::FireLoadingEnded();
    if (!StateManager::IsMenu()) RevealPanorama();
    // This is the last step: scripts at a node's start may open another node, and then `hotspots` already belongs to
    // that one.
    RoutineHandle begun = StartRoutine(CreateAllHotspots(node, NodeState::currentNodeSetIndex));
    if (begun.Running()) hotspots = begun;
}

Routine LoadTourData::CreateAllHotspots(std::string nodeId, int nodeSet) {
    if (SkinsAllowed()) co_await Until(SkinLoadState::Settled);
    bool skinned = SkinLoadState::skinLoaded;
    SkinTriggers::data.numpoinths = 0;
    if (skinned) co_await CreateSkinHotspots(nodeId, nodeSet);
    co_await CreateDefaultHotspots(nodeId, nodeSet, skinned);
    if (skinned) co_await CreatePolyHotspots(nodeId);
    NodeState::Complete();
    StateManager::tourLoadPhase = TourLoadPhase::Idle;
    EventManager::onTourExtrasLoaded(nodeId, TourState::NodeValues(nodeId)["userdata_title"]);
    RunNodeStartActions(nodeId);
}

// Nodes that can't be loaded.

void LoadTourData::RefuseUnknown(const Request& request) {
    std::string reason = fmt::format("The tour has no node \"{}\".", request.nodeId);
    Log::Error("[LoadTourData] {}", reason);
    // A tour or node that is on its way still comes.
    if (request.caller == PanoramaCaller::TourStart) StateManager::tourLoadPhase = TourLoadPhase::Idle;
    if (seen.node.empty() && StateManager::tourLoadPhase == TourLoadPhase::Idle) Navigator::Get().ShowMenu(true);
    Dialogs::Get().ShowLostPlace(Text("Place/UnknownText"), Text("Place/UnknownTitle"));
    EventManager::onTourNodeFailed(request.nodeId, reason);
}

/// Why no picture of a node has come. Those that are still asked for have not been answered.
static Failure WhyNoPicture() {
    auto tiles = CubeBuilder::Tiles();
    auto failed = std::ranges::find_if(tiles, [](auto* tile) { return bool(tile->Reason()); });
    return failed == tiles.end() ? Failure{Failure::Kind::ServerSilent} : (*failed)->Reason();
}

/// The other nodes of the open tour that are of a kind which can be shown.
static Nodes NodesBeside(const std::string& node) {
    Nodes others;
    for (auto& set : TourState::open.eyeNodePairs)
        if (set.front() != node && (CubeLevel(set.front(), FirstEye(set)).Usable() || TourState::HasMedia(set.front())))
            others.push_back(set.front());
    return others;
}

/// Called when a node shows nothing: none of its pictures has come, or they are of a kind that the player can't show.
/// The user is back where he was or, in a new tour, sees the first node that can be shown, else the menu. `left` stays
/// false where there is none of these: then the new node is shown without its pictures.
Routine LoadTourData::LeaveDark(Request request, bool& left) {
    bool expected = NodeState::totalImages > 0, isNewTour = seen.node.empty();
    Failure why = WhyNoPicture();
    std::string message = expected ? WhyDark(why) : Text("Place/KindUnknownText"), instead;
    if (expected)
        Log::Error("[LoadTourData] No picture of node {} has come: {}", request.nodeId, NodeState::imagesLoadError);
    if (isNewTour && !request.isSecondChoice && !why.MayPass()) {
        Failure ofOthers;
        co_await FindSights(TourState::open, TourState::tour, NodesBeside(request.nodeId), instead, ofOthers);
    }
    if (seen.node != request.nodeId && !isNewTour) instead = seen.node;
    left = !instead.empty() || (isNewTour && Navigator::Get().GiveUpTour(message));
    if (left && instead.empty()) co_return;
    if (left) {
        message += " " + Text(isNewTour ? "Place/AnotherOpens" : "Place/StaysOpen");
        ShowInstead(instead);
    }
    TellOfDark(request, message, expected);
}

void LoadTourData::TellOfDark(const Request& request, const std::string& message, bool mayHelpToRepeat) {
    std::string title = SkinPlaceholders::TitleForReaders(TourState::NodeValues(request.nodeId)["userdata_title"]);
    if (mayHelpToRepeat)
        Dialogs::Get().ShowRetry(
            message, title.empty() ? Text("Place/NotLoaded") : Text("Place/NotLoadedX", {title}),
            [request] { OpenPanorama(request.nodeId, request.targetPan, false, request.caller); }, true);
    else
        Dialogs::Get().ShowLostPlace(message, Text("Place/KindUnknownTitle"));
    EventManager::onTourNodeFailed(request.nodeId, message);
}

/// Makes the state what it was before the user asked for the node that shows nothing, and opens this one.
void LoadTourData::ShowInstead(const std::string& node) {
    if (seen.node.empty()) {
        std::set<std::string> visited = SkinLoadState::nodesVisited;
        if (!TourState::IsVisited(TourState::currentTourXml, NodeState::currentNodeSetIndex))
            visited.erase(NodeState::currentNodeId);
        SkinLoadState::SetVisits(std::move(visited), {});
        NodeState::Reset();
        return LoadPanorama({.nodeId = node, .isSecondChoice = true});
    }
    // The node itself is added again when it opens.
    std::vector<std::string> order = seen.nodesVisitOrder;
    if (!order.empty()) order.pop_back();
    SkinLoadState::SetVisits(seen.nodesVisited, std::move(order));
    LoadPanorama({.nodeId = node,
                  .targetPan = fmt::format("{:.3f}/{:.3f}", GetCameraPan(), GetCameraTilt()),
                  .comesBack = true});
}

/// One tile after the other tries whether the connection is back. When one succeeds, all others are asked for.
Routine LoadTourData::AskForMissingTiles() {
    auto waiting = [] {
        auto tiles = CubeBuilder::Tiles();
        std::erase_if(tiles, [](auto* tile) { return !tile->WaitsForConnection(); });
        return tiles;
    };
    if (!NodeState::TilesMissing()) co_return;
    for (size_t round = 0; NodeState::TilesMissing(); round++) {
        int shown = NodeState::TilesShown();
        if (auto tiles = waiting(); !tiles.empty()) tiles[round % tiles.size()]->AskAgain();
        co_await Until([shown] { return NodeState::TilesShown() > shown; }, missingTilesPause);
        if (NodeState::TilesShown() > shown)
            for (auto* tile : waiting()) tile->AskAgain();
    }
    if (auto* messages = ErrorManager::Instance()) messages->WithdrawThoseOfPlaces();
}

// Changing tours.

void LoadTourData::ResetTour() {
    auto* loader = Instance();
    if (!loader) return;
    EventManager::onResetTour();
    LoadingIndicator::Hide();
    loader->fading.Stop();
    loader->loading.Stop();
    loader->seen = {};
    loader->ResetPanorama(false);
    ForgetPictures();
    // The old node's objects are destroyed at the end of this frame, so the memory is released after that.
    if (LumoraConfig::Get().unloadAssetsAndGc && NodeState::tourLoaded) PostToMain(System::ReleaseFreedMemory);
    for (auto scope : {Scope::Tour, Scope::Pano}) Preferences::ResetScope(scope);
    TourState::ResetTour();
    NodeState::Reset();
    StateManager::tourLoadPhase = TourLoadPhase::Idle;
    SkinLoadState::ResetSkin();
    ProjectTranslation::ResetTranslations();
}

} // namespace lumora
