#include "session/LiveView.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/peers/NetworkManager.h"
#include "engine/scene/World.h"
#include "foundation/edition/Customization.h"
#include "foundation/values/ScenePaths.h"
#include "learning/reports/QuizReporter.h"
#include "media/films/SkyboxVideoManager.h"
#include "session/CameraSync.h"
#include "session/RemoteControl.h"
#include "session/TourPlaces.h"
#include "session/WayToOthers.h"
#include "session/mirroring/SyncStateManager.h"
#include "state/tour/NodeState.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

namespace {

PlayerScript* UserOf(const Connection& connection) { return dynamic_cast<PlayerScript*>(connection.user.Get()); }

/// `name` comes from ControllerHandler.
void SetLocalController(std::string_view name) {
    struct Way {
        std::string_view name;
        InputModality modality;
        PrimarySide side;
    };
    static constexpr Way ways[] = {{"RightHand", InputModality::Hands, PrimarySide::Right},
                                   {"LeftHand", InputModality::Hands, PrimarySide::Left},
                                   {"Right", InputModality::Controllers, PrimarySide::Right},
                                   {"Left", InputModality::Controllers, PrimarySide::Left},
                                   {"Touch", InputModality::Touch, PrimarySide::None},
                                   {"Mouse", InputModality::Mouse, PrimarySide::None},
                                   {"Gaze", InputModality::Gaze, PrimarySide::None}};
    auto& pointers = ControllerHandler::The();
    auto way = std::ranges::find(ways, name, &Way::name);
    // Meanwhile a headset may have been put on or down, or its controllers have given way to hands.
    if (way == std::end(ways) || Headset::Get().HasScreens()) return pointers.UpdateInput();
    pointers.SetInput(way->modality, way->side, "LiveView");
}

} // namespace

LiveView::LiveView(NetworkManager& manager) : manager(manager) {
    CmdPlayerIsViewing.Does([this](PlayerScript* target) {
        auto* host = UserOf(Sender());
        if (!host || !host->isHost) return;
        if (PlayerScript* before = host->isViewing) before->isViewedBy = nullptr;
        host->isViewing = target;
        if (target) target->isViewedBy = host;
    });
}

void LiveView::Awake() {
    if (!Claim(*this)) return;
    SetEnabled(false); // disabled until there is a session
    wayHome = GetObject().Add<WayHome>();
    PlayerScript::onStatusChanged.Add(*this, [this](PlayerScript& user) {
        if (viewingPlayer == &user) reconnectToPlayerName = user.Name(); // it may be another one now
    });
    manager.ReceiveOnServer<LiveClick>([this](auto& from, auto& click) { OnLiveClickServer(from, click); });
    manager.ReceiveOnClient<LiveClick>([this](auto& click) { OnLiveClickClient(click); });
    manager.ReceiveOnServer<LiveVideoSync>([this](auto& from, auto& sync) { OnVideoSyncServer(from, sync); });
    manager.ReceiveOnClient<LiveVideoSync>([this](auto& sync) { OnVideoSyncClient(sync); });
}

void LiveView::OnDisable() {
    isAvailable = false;
    // The viewed user has left before this. When the program ends, the view no longer exists.
    auto* view = XRManager::Instance();
    if (viewingSince > 0 && view && view->rig.head && ControllerHandler::Instance()) LeaveView(), wayHome->Return();
}

// Viewing.

bool LiveView::ViewUser(PlayerScript* target) {
    if (target && target != localPlayer && (target->isViewing || !target->isJoined)) {
        Log::Warning("[LiveView ViewUser] {} views somebody else, or takes no part", target->Name());
        return false;
    }
    if (!target || target == localPlayer || !localPlayer || !localPlayer->isHost) {
        if (viewingPlayer) StopViewing();
        return false;
    }
    if (viewingPlayer) LeaveView();
    StartViewing(*target);
    return true;
}

bool LiveView::ShowsOwnPlace() const {
    if (!IsAway() || !localPlayer) return true;
    return viewingPlayer && viewingPlayer->IsWith(*localPlayer);
}

void LiveView::StartViewing(PlayerScript& target) {
    Log::Info("[LiveView ViewUser] Start viewing user: {}", target.Name());
    bool fromHome = !IsAway();
    wayHome->Leave();
    viewingPlayer = target;
    target.isViewed = true;
    target.readsReport = false;
    localPlayer->isViewed = false;
    reconnectToPlayerName = target.Name();
    reconnectToDevice = target.Device();
    if (auto now = ControllerHandler::ActiveControllerName(); now != "Player") localPlayerControllerName = now;
    ControllerHandler::The().ActivatePlayer(true);
    CmdPlayerIsViewing(&target);
    if (fromHome) SyncStateManager::The().PutAside();
    viewingSince = Time::Real();
    onViewBegins();
    PlayerScript::onStatusChanged(target);
    PlayerScript::onRolesChanged();
    // Whoever is in the menu is seen there: the tour behind it may not even be on this device.
    auto& way = WayToOthers::The();
    target.menuActive->empty() ? way.MatchPano(target) : way.MatchMenu(target);
    if (!viewingPlayer) return; // the user's tour is not on this device
    // When both users are in this place already, no node is loaded.
    bool stands = NodeState::extrasLoaded && NodeState::nodeToLoad.empty();
    if (stands) SyncStateManager::The().RequestStateFromPlayer(target);
}

void LiveView::StopViewing(bool forceStop) {
    if (forceStop) reconnectToPlayerName.clear();
    LeaveView();
    if (localPlayer) CmdPlayerIsViewing(nullptr);
    wayHome->Return();
    PlayerScript::onRolesChanged();
}

void LiveView::TakeUpBrokenView() {
    if (viewingPlayer || reconnectToPlayerName.empty() || !localPlayer) return;
    for (PlayerScript* user : RemoteControl::The().GetPlayers())
        if (user->Name() == reconnectToPlayerName && user->Device() == reconnectToDevice && user->isJoined)
            return void(ViewUser(user));
}

void LiveView::LeaveView() {
    viewingSince = 0;
    if (PlayerScript* target = viewingPlayer.Get()) {
        Log::Info("[LiveView StopViewing] Stopped viewing user: {}", target->Name());
        viewingPlayer = nullptr;
        target->isViewed = false;
        PlayerScript::onStatusChanged(*target);
    }
    if (localPlayer) localPlayer->isViewed = true;
    // The next user may be in the menu, and be asked nothing.
    SyncStateManager::The().Clear();
    TakeBackView();
    SetLocalController(localPlayerControllerName);
}

/// Levels this user's view, and keeps its direction.
void LiveView::TakeBackView() const {
    auto* view = XRManager::Instance();
    if (LumoraConfig::Get().buildForBrand == XRDeviceBrand::Standalone && XRManager::vrActive &&
        !Customization::Get().appSettings.startInVRStandalone)
        view->StopXR();
    Object& head = *view->rig.head;
    glm::vec3 angles = EulerAngles(head.LocalRotation());
    head.SetLocalPosition({});
    head.SetLocalRotation(Euler(angles.x, angles.y, 0));
}

void LiveView::Update() {
    // The viewed user may have gone, or no longer takes part.
    bool lost = !viewingPlayer, gone = lost || !viewingPlayer->isJoined;
    if (localPlayer && localPlayer->isHost && !localPlayer->isViewed && gone) StopViewing(!lost);
    TakeUpBrokenView();
    TellWhetherReading();
    FollowHeadset();
    // A headset's view and the tags of a place activate this device's own pointer.
    if (viewingPlayer && ControllerHandler::ActiveControllerName() != "Player")
        ControllerHandler::The().ActivatePlayer(true);
    if (!localPlayer || !localPlayer->isHost || !InputHelper::CtrlOrCmd()) return;
    if (InputHelper::KeyDown(Key::Digit0)) return viewingPlayer ? StopViewing() : void();
    for (int place = 1; place <= 9; place++)
        if (InputHelper::KeyDown(Key(int(Key::Digit1) + place - 1))) {
            auto* target = RemoteControl::The().GetPlayerByUserPanelIndex(place);
            if (target && target != viewingPlayer) ViewUser(target);
            return;
        }
}

/// On the viewed user's device.
void LiveView::TellWhetherReading() {
    bool reads = localPlayer && localPlayer->isViewedBy && QuizReporter::IsShown();
    if (std::exchange(toldReading, reads) != reads) SyncStateManager::The().TellWhetherReading(reads);
}

/// Shows the headset's view while the viewed user wears one. A user who has just joined reports that a moment later.
void LiveView::FollowHeadset() const {
    constexpr double moment = 1;
    auto* view = XRManager::Instance();
    if (!viewingPlayer || Time::Real() - viewingSince < moment || view->InitInProgress()) return;
    if (*viewingPlayer->vrActive != XRManager::vrActive) viewingPlayer->vrActive ? view->StartXR() : view->StopXR();
}

void LiveView::LateUpdate() {
    if (!viewingPlayer || !localPlayer) return;
    const CameraRig& rig = XRManager::The().rig;
    Object& head = *rig.head;
    head.SetPosition(viewingPlayer->playerViewMimic->Position());
    head.SetRotation(viewingPlayer->playerViewMimic->Rotation());
    constexpr float narrowest = 1, widest = 170;
    float angle = viewingPlayer->ViewAngle();
    if (!XRManager::vrActive) rig.SetFieldOfView(angle < narrowest ? wayHome->OwnViewAngle() : std::min(angle, widest));
    if (Object* pointer = ControllerHandler::The().playerController.Get()) {
        pointer->SetPosition(viewingPlayer->playerLaserMimic->Position());
        pointer->SetRotation(viewingPlayer->playerLaserMimic->Rotation());
    }
}

// Clicks.

void LiveView::SendClick(std::string_view description, std::string_view target, std::string_view component,
                         std::string_view method, std::string_view parameters) {
    if (!isAvailable || !localPlayer || !localPlayer->isJoined || IsAway()) return;
    bool leads = localPlayer->isLocking || (localPlayer->isGuide && localPlayer->broadcastLaser);
    if (!leads && !localPlayer->isViewedBy) return;
    manager.SendToServer(LiveClick{localPlayer->Id(), std::string(description), std::string(target),
                                   std::string(component), std::string(method), std::string(parameters)});
}

void LiveView::OnLiveClickServer(Connection& from, const LiveClick& click) {
    PlayerScript* user = UserOf(from);
    if (!user || !user->isJoined || user->Id() != click.fromPlayerId) return;
    if (user->isLocking && click.method == "RestartTour") SyncStateManager::The().NoteNewBeginning(*user);
    if (user->isLocking || (user->isLockedBy && user->isGuide && user->broadcastLaser))
        manager.SendToAll(click);
    else if (PlayerScript* viewer = user->isViewedBy; viewer && viewer->Owner())
        manager.SendTo(*viewer->Owner(), click);
}

/// Whether a click of the viewed user can be repeated. When its target is missing here, the views differ: then the
/// whole state is asked for, and the click is part of that.
bool LiveView::IsKnownHere(const LiveClick& click) const {
    auto& states = SyncStateManager::The();
    if (states.IsAwaitingState()) return false;
    bool stands = NodeState::extrasLoaded && NodeState::nodeToLoad.empty();
    if (!stands || click.IsReport() || click.component == "WebView" || World::Get().FindByPath(click.target))
        return true;
    states.RequestStateFromPlayer(*viewingPlayer);
    return false;
}

void LiveView::OnLiveClickClient(const LiveClick& click) {
    if (!localPlayer || !isAvailable || !localPlayer->isJoined || click.fromPlayerId == localPlayer->Id()) return;
    PlayerScript* from = RemoteControl::The().GetPlayerScript(click.fromPlayerId);
    if (!from) return;
    if (from == viewingPlayer && !IsKnownHere(click)) return;
    bool leads = from == localPlayer->isLockedBy || (from->isGuide && from->broadcastLaser);
    if (from == viewingPlayer || (localPlayer->isLockedBy && leads)) CameraSync::The().ReceiveClick(click);
}

// Films.

void LiveView::SendVideoSync(const Object& player, std::string_view url, bool playing, double time) {
    if (localPlayer && localPlayer->isViewedBy)
        manager.SendToServer(LiveVideoSync{localPlayer->Id(), player.ScenePath(), SharedAddress(url), playing, time});
}

void LiveView::OnVideoSyncServer(Connection& from, const LiveVideoSync& sync) {
    PlayerScript* user = UserOf(from);
    if (!user || user->Id() != sync.fromPlayerId) return;
    if (PlayerScript* viewer = user->isViewedBy; viewer && viewer->Owner()) manager.SendTo(*viewer->Owner(), sync);
}

void LiveView::OnVideoSyncClient(const LiveVideoSync& sync) {
    if (!viewingPlayer || viewingPlayer->Id() != sync.fromPlayerId) return;
    auto* film = SkyboxVideoManager::Instance();
    if (!film || !film->PanoMediaPlayer().IsOpen() || film->GetObject().ScenePath() != sync.componentPath)
        return LogSyncError("There is no film at " + sync.componentPath);
    if (std::string own = SharedAddress(film->BaseFileName()); own != sync.url)
        return LogSyncError(fmt::format("They see {}, here is {}", sync.url, own));
    VideoPlayer& player = film->PanoMediaPlayer();
    // At its end, a film may leave the place: where only one of the two has ended, this one plays until both are alike.
    constexpr double nearEnd = 0.1;
    bool endedThere = !sync.isPlaying && !player.Loops() && sync.currentTime > player.Duration() - nearEnd;
    bool endedHere = player.CurrentTime() >= player.Duration();
    bool plays = sync.isPlaying || endedThere != endedHere;
    if (plays && !player.IsPlaying()) film->PlayNow();
    if (!plays && !endedThere) player.Pause();
    if (std::abs(sync.currentTime - player.CurrentTime()) > syncVideoThreshold) player.Seek(sync.currentTime);
}

void LiveView::LogSyncError(std::string text) {
    if (std::exchange(lastSyncError, text) != text) Log::Warning("[LiveView OnVideoSyncReceived] {}", text);
}

} // namespace lumora
