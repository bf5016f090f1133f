#include "tour/TourManager.h"

#include "content/InternetManager.h"
#include "content/TellAuthor.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/World.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/Quiz.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/FileLog.h"
#include "foundation/values/ViewAngles.h"
#include "panorama/LoadTourData.h"
#include "panorama/MenuMark.h"
#include "skin/reading/SkinLoader.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/ComingTours.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "tour/BackButton.h"
#include "tour/WayOut.h"
#include "ui/canvases/Fades.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/ErrorManager.h"
#include "ui/dialogs/LoadingIndicator.h"
#include "ui/dialogs/ViewMessage.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

namespace {

constexpr std::string_view tourDialog = "TourDialog", quitDialog = "Quit";

const AppSettings& Settings() { return Customization::Get().appSettings; }

/// Whoever is in the menu clicks nothing in the tour behind it: what opens a tour there is that tour itself.
GuidedSession::Reach WhoAsks() {
    return StateManager::IsMenu() ? GuidedSession::Reach::ByTour : GuidedSession::Reach::Here;
}

void MoveRig(glm::vec3 place) {
    if (NodeObjects::rig) NodeObjects::rig->SetPosition(place);
}

/// Menu and tour each have their own field of view.
void RestoreFieldOfView() {
    if (auto* view = XRManager::Instance()) view->SetCameraFov(-1, -1, StateManager::IsTour());
}

/// Names tour and node with the mistake: an author may have several tours on the device, with many places.
void KeepForAuthor(const std::string& mistake) {
    const std::string& node = NodeState::currentNodeId;
    FileLog::WritePublicLog(fmt::format("[{}] [{}] {}\n", WithoutSecrets(TourState::currentTourXml),
                                        node.empty() ? "No Node" : node, mistake));
}

/// For a tour that could not follow the one on show: only its author is helped by the line of the mistake.
auto TellAuthorOf(const Address& tour) {
    return [address = tour.Text()](const Failure& why) { TellAuthor("tour", {}, address, why); };
}

/// The next visitor has seen at most the place that is open.
void ForgetVisits(bool saidSo) {
    if (!NodeState::tourLoaded) return; // another tour has just been opened, and begins without any
    // Which tours were open is still asked when a public screen begins anew.
    for (auto& [tour, places] : TourState::visitedDict) places.clear();
    SkinLoadState::SetVisits({}, {});
    if (!saidSo) return;
    TourState::AddVisited(TourState::currentTourXml, NodeState::currentNodeSetIndex);
    SkinLoadState::CountVisit(NodeState::currentNodeId);
}

template <auto method, auto... arguments> void CallOn(TourManager& self, std::string_view) {
    (self.*method)(arguments...);
}
template <auto method, auto... arguments> bool AddMirrored(std::string_view name) {
    return MethodTable::AddRepeatable<TourManager>(name, CallOn<method, arguments...>);
}

[[maybe_unused]] const bool mirrored[] = {
    AddMirrored<&TourManager::ShowTourDialog>("ShowTourDialog"),
    AddMirrored<&TourManager::HideTourDialog>("HideTourDialog"),
    MethodTable::AddRepeatable<TourManager>("CloseIsolatedMedia",
                                            [](TourManager&, auto) { WayOut::CloseIsolatedMedia(); }),
    AddMirrored<&TourManager::ShowMenu, true>("ShowMenu"),
    AddMirrored<&TourManager::HideMenu>("HideMenu"),
    AddMirrored<&TourManager::RestartTour>("RestartTour"),
    // For editions that have a control for it.
    MethodTable::Add<TourManager>("ShowQuitDialog", CallOn<&TourManager::ShowQuitDialog>),
    MethodTable::Add<TourManager>("HideQuitDialog", CallOn<&TourManager::HideQuitDialog>),
    MethodTable::Add<TourManager>("RestartTourAtCurrentNode", CallOn<&TourManager::RestartTourAtCurrentNode>),
};

} // namespace

TourManager& TourManager::Build(std::string firstTour) {
    Object& holder = Object::Create("TourHolder");
    holder.Add<TourFileLoader>();
    holder.Add<LoadTourData>();
    holder.Add<MenuMark>();
    holder.Add<BackButton>();
    holder.Add<NextTour>();
    holder.Add<FirstTour>(std::move(firstTour));
    return holder.Add<TourManager>();
}

void TourManager::Awake() {
    if (!Claim(*this)) return;
    PlugIn();
    loader = TourFileLoader::Instance();
    next = GetObject().Get<NextTour>();
    firstTour = GetObject().Get<FirstTour>();
    loader->onTourXmlLoaded.Add(*this, [this](auto& xml) { arrival.OnTourXmlLoaded(xml); });
    loader->onTourXmlFailed.Add(*this, [this](auto& error) { arrival.OnTourXmlError(error); });
    loader->onTourXmlRefused.Add(*this, [this](auto& reason) { arrival.OnTourXmlRefused(reason); });
    loader->onSkinLoaded.Add(*this, SkinLoader::Load);
    SplashController::onSplashScreenFinished.Add(*this, [this] { SplashFinished(); });
    InternetManager::onInternetAvailable.Add(*this, [this] { CompleteNode(); });
    EventManager::onAuthorError.Add(*this, KeepForAuthor);
    EventManager::onNextVisitor.Add(*this, ForgetVisits);

    ControllerButtons::escapeButtonPress.Add(*this, WayOut::ExitIsolatedOrToggleMenu);
}

void TourManager::Start() {
    MoveRig(ViewDistances::voidPosition);
    FadeToBlack(0);
    firstTour->Begin();
}

void TourManager::SplashFinished() {
    // By now the user has put the headset on.
    if (XRManager::VrInitialized()) {
        Headset::Get().Recentre();
        ReorientRig(StateManager::IsMenu());
    }
    // A tour opens the view itself, when its first node is complete.
    if (StateManager::IsMenu()) FadeFromBlack(2);
}

// Tours.

bool TourManager::MayStartTour(const Address& tour) {
    if (!circleGuard.AllowsChange()) return false;
    SessionStatus session = GuidedSession::Get().Status();
    if (!session.following) return true;
    Log::Info("[StartTour] Player is following, ignoring StartTour: {}", tour.ForLog());
    // What the guide opens, the session opens here too. And what the tour does by itself, nobody here has asked for.
    bool isOwnWish = GuidedSession::Unsent::Now() < GuidedSession::Reach::ByTour;
    if (isOwnWish) ViewMessage::ShowMessageAfterLoad(LanguageTools::GetTranslation("Place/GuideLeads"), 3);
    return false;
}

void TourManager::StartTour(const Address& tour, TourType type, bool resetVisited, std::string_view forceNode) {
    if (!MayStartTour(tour)) return;
    TourArrival::Place first{std::string(forceNode)};
    if (!NodeState::tourLoaded || !NextTour::Resolve(tour, type)) return Open(tour, type, resetVisited, first);
    auto open = [=, this](auto&, auto& files) { Open(tour, type, resetVisited, first, &files); };
    LeaveFor(tour, first.node, open, TellAuthorOf(tour));
}

void TourManager::OpenLinkedTour(const Address& tour, std::string_view forceNode,
                                 std::function<void(const Failure&)> tellAuthor, FindTour find) {
    GuidedSession::Unsent asked(WhoAsks());
    if (!MayStartTour(tour)) return;
    TourArrival::Place first{std::string(forceNode)};
    LeaveFor(
        tour, first.node, [=, this](auto& found, auto& files) { Open(found, TourType::Storage, false, first, &files); },
        std::move(tellAuthor), std::move(find));
}

void TourManager::LeaveFor(const Address& tour, const std::string& node,
                           std::function<void(const Address&, const TourFiles&)> open,
                           std::function<void(const Failure&)> tellAuthor, FindTour find) {
    bool byTour = GuidedSession::Unsent::Now() == GuidedSession::Reach::ByTour;
    auto fails = [=, this](const Failure& reason, const std::string& words) mutable {
        if (auto tell = std::exchange(tellAuthor, nullptr)) tell(reason);
        // On a public screen nobody may be there to read it, and nobody asks again.
        if (byTour && !TourState::MenuAllowed()) return true;
        arrival.StayHere(words);
        return false;
    };
    next->Want({.by = byTour ? NextTour::AskedBy::Tour : NextTour::AskedBy::Visitor,
                .tour = [tour] { return tour; },
                .find = std::move(find),
                .node = node,
                .open = std::move(open),
                .fails = fails});
}

void TourManager::StartTourFromSession(const Address& tour, TourType type, bool resetVisited,
                                       std::string_view forceNode, std::string_view targetPan) {
    Open(tour, type, resetVisited, {std::string(forceNode), std::string(targetPan)});
}

void TourManager::Open(const Address& asked, TourType type, bool resetVisited, TourArrival::Place first,
                       const TourFiles* files) {
    Address address = NextTour::Resolve(asked, type);
    if (!address) return arrival.Refuse(asked.ForLog());
    awaitingPackage.Stop();
    if (address.OnDisk() && !files && ComingTours::Has(address.File())) {
        awaitingPackage =
            StartRoutine(OpenWhenInstalled(address.File(), [=, this] { Open(asked, type, resetVisited, first); }));
        return;
    }

    Log::Info("[TourManager StartTour] Loading tour: {}", asked.ForLog());
    newVersion.clear();
    if (StateManager::IsMenu() && GuidedSession::Unsent::Now() != GuidedSession::Reach::ByTour) firstTour->Take(asked);
    CallOffLoading();
    FadeToBlack(0);
    if (resetVisited) TourState::ResetVisited();
    LoadTourData::ResetTour();
    TourState::currentTourXmlOrig = asked.Text();
    TourState::SetTour(address);
    TourState::currentTourType = address.OnWeb() ? TourType::Online : TourType::Storage;
    TourState::currentTourStart = Time::Wall();
    HideMenu();

    arrival.Await(std::move(first));
    LoadingIndicator::Show();
    EventManager::onTourStart();
    files ? loader->Take(*files) : loader->Load(address);
}

Routine TourManager::OpenWhenInstalled(Path tour, std::function<void()> open) {
    co_await ComingTours::Await(tour);
    if (!ComingTours::Has(tour)) open();
}

void TourManager::OpenNewVersion(std::string_view address) {
    newVersion = address;
    firstTour->TakeNewVersion(address);
    if (StateManager::IsTour()) HideMenu();
}

void TourManager::CallOffLoading() {
    next->Forget();
    loader->ResetLoader();
    arrival.CallOff();
    LoadingIndicator::Hide();
}

void TourManager::RestartTour() {
    GuidedSession::Unsent asked(WhoAsks());
    Address tour = TourState::tour;
    auto begin = [=, this](const TourFiles* files) {
        // Otherwise the answered questions of locked users would stay closed.
        GuidedSession::Get().SendOutcome("Escape", GetObject(), "TourManager", "RestartTour", {});
        ErrorManager::The().CloseAll();
        Quiz::Get().GiveUp([&] { Open(tour, TourState::currentTourType, true, {}, files); });
    };
    // Those who are led begin with the guide, whose device has read the tour. And where nothing is seen yet, nothing
    // can be lost but another tour that a visitor waits for.
    bool isLed = GuidedSession::Get().Status().repeating;
    if (!isLed && !MayStartTour(tour)) return;
    bool isSeen = NodeState::tourLoaded && StateManager::fadeState == FadeState::Visible;
    bool canLose = isSeen || StateManager::IsMenu() || next->IsAwaited();
    if (isLed || !canLose) return begin(nullptr);
    auto open = [begin](auto&, auto& files) { begin(&files); };
    LeaveFor(tour, {}, open, TellAuthorOf(tour));
}

void TourManager::BeginAnew(std::function<bool()> nobodyCame) { firstTour->BeginAnew(std::move(nobodyCame)); }

void TourManager::RestartTourAtNode(const std::string& nodeId) {
    // Users who are led could not start a tour themselves.
    if (GuidedSession::Get().Status().repeating)
        StartTourFromSession(TourState::tour, TourState::currentTourType, false, nodeId);
    else
        StartTour(TourState::tour, TourState::currentTourType, false, nodeId);
}

void TourManager::RestartTourAtCurrentNode() {
    if (!NodeState::currentNodeId.empty()) RestartTourAtNode(NodeState::currentNodeId);
}

bool TourManager::IsTourComing() {
    return StateManager::IsLoadingTourXml() || StateManager::tourLoadPhase == TourLoadPhase::ParsingData;
}

// Nodes.

void TourManager::OpenPanorama(std::string_view nodeId, std::string_view targetPan, bool reload) {
    if (!circleGuard.AllowsChange()) return;
    // Whoever walks on stays in this tour. The same place may only be loaded anew, and what the tour does by itself
    // changes nobody's mind.
    bool byTour = GuidedSession::Unsent::Now() == GuidedSession::Reach::ByTour;
    if (!byTour && nodeId != NodeState::currentNodeId) next->Forget();
    LoadTourData::OpenPanorama(std::string(nodeId), std::string(targetPan), reload);
}

void TourManager::OpenPanoramaFromSession(const std::string& nodeId, const std::string& targetPan) {
    if (nodeId != NodeState::currentNodeId) next->Forget();
    LoadTourData::OpenPanorama(nodeId, targetPan, false, PanoramaCaller::Session);
}

void TourManager::ReloadPanorama(std::string_view targetPan) {
    if (NodeState::currentNodeId.empty()) return;
    Dialogs::Get().CloseDialog(tourDialog);
    OpenPanorama(NodeState::currentNodeId, targetPan, true);
}

/// Reloads a node with missing tiles. The user has not asked for this, so the direction of the view stays.
void TourManager::CompleteNode() {
    bool lacksTiles = !NodeState::nodesLoading && NodeState::nodeToLoad.empty() && NodeState::TilesMissing();
    if (!lacksTiles || TourState::currentTourType != TourType::Online || StateManager::IsMenu()) return;
    if (WayOut::IsAnythingOpen()) return; // it would close, and what only lacked a connection comes by itself
    ReloadPanorama(fmt::format("{:.3f}/{:.3f}/{:.3f}", GetCameraPan(), GetCameraTilt(),
                               GetCameraFov(TourState::open.currentFovMode)));
}

void TourManager::LoadFirstPano() {
    Dialogs::Get().CloseDialog(tourDialog);
    OpenPanorama(TourState::open.startNode);
}

// Menu and tour.

bool TourManager::GiveUpTour(const std::string& reason) { return arrival.OnNothingToSee(reason); }

void TourManager::ShowMenu(bool fade) {
    if (NodeState::mediaPlayingIsolated) WayOut::CloseIsolatedMedia();
    if (!TourState::MenuAllowed()) return;
    if (GuidedSession::Unsent::Now() != GuidedSession::Reach::ByTour) next->ForgetVisitors();
    if (IsTourComing()) CallOffLoading();
    StateManager::appState = AppState::Menu;
    Dialogs::Get().CloseDialog(tourDialog);
    ReorientRig(true);
    RestoreFieldOfView();
    MoveRig(ViewDistances::menuPosition);
    ViewDistances::defaultReticleDistance = 3.5f;
    ControllerHandler::SetLaserDistance(4);
    if (fade) FadeFromBlack(1);
    Mirror("Escape", "ShowMenu");
    EventManager::onMenuShown();
}

void TourManager::HideMenu() {
    next->ForgetVisitors(); // the user goes back to the open tour instead
    StateManager::appState = AppState::Tour;
    // The files of the tour that was open are gone: the visitor goes on at the same place of the new version.
    if (!newVersion.empty())
        return Open(Address::OfTour(std::exchange(newVersion, {})), TourType::Storage, false,
                    {NodeState::currentNodeId});
    Dialogs::Get().CloseDialog(tourDialog);
    RevealPanorama();
    ViewDistances::defaultReticleDistance = 9;
    ControllerHandler::SetLaserDistance(10);
    RestoreFieldOfView();
    Mirror("Escape", "HideMenu");
}

void TourManager::ToggleMenu() {
    if (StateManager::IsMenu() && NodeState::tourLoaded)
        HideMenu();
    else
        ShowMenu(true);
}

// The menu in a tour, and the end.

bool TourManager::TourDialogAllowed() {
    bool withheld = !Settings().popupMenuEnabled && LumoraConfig::Get().viewerMode == ViewerMode::Player;
    return !withheld && preferences.popupMenu.Get();
}

void TourManager::ShowTourDialog() {
    if (!TourDialogAllowed()) return;
    Dialogs::Get().ShowDialog(tourDialog, {}, {});
    Mirror("AppButton", "ShowTourDialog");
}

bool TourManager::HasMenu() const { return TourDialogAllowed() || TourState::MenuAllowed(); }

void TourManager::ShowNearestMenu() { TourDialogAllowed() ? ShowTourDialog() : ShowMenu(true); }

void TourManager::HideTourDialog() {
    Dialogs::Get().CloseDialog(tourDialog);
    Mirror("AppButton", "HideTourDialog");
}

bool TourManager::IsTourDialogOpen() { return DialogManager::IsDialogOpen(tourDialog); }

void TourManager::ToggleTourDialog() { IsTourDialogOpen() ? HideTourDialog() : ShowTourDialog(); }

void TourManager::ShowQuitDialog() { Dialogs::Get().ShowDialog(quitDialog, {}, {}); }

void TourManager::HideQuitDialog() { Dialogs::Get().CloseDialog(quitDialog); }

void TourManager::QuitApp(std::string_view message, int seconds) {
    Log::Info("[TourManager] Quiting application with delay");
    AppInfo::isQuitting = true;
    FadeToBlack(0);
    ViewMessage::ShowMessageAfterLoad(message, float(seconds));
    After(seconds, [] { World::Get().Quit(); });
}

void TourManager::Mirror(std::string_view description, std::string_view method) const {
    GuidedSession::Get().SendClick(description, GetObject(), "TourManager", method);
}

} // namespace lumora
