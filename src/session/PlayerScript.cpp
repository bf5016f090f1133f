#include "session/PlayerScript.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Camera.h"
#include "engine/peers/VoiceChat.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/World.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/values/ScenePaths.h"
#include "learning/quiz/QuizManager.h"
#include "session/LaserMimic.h"
#include "session/LiveView.h"
#include "session/RemoteControl.h"
#include "session/UserLinks.h"
#include "session/WayToOthers.h"
#include "session/joining/CustomAuthenticator.h"
#include "session/mirroring/SyncStateManager.h"
#include "session/mirroring/WorldSpaceMouse.h"
#include "session/panels/AlignTools.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourNames.h"
#include "state/tour/TourState.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

namespace {

constexpr size_t longestName = 60;

RemoteControl& Control() { return RemoteControl::The(); }

bool SoundsLikeGuide(std::string_view name) {
    return ContainsIgnoringCase(name, "guide") || ContainsIgnoringCase(name, "guida");
}

/// Whether another user has this name in the voice chat. Otherwise a visitor could speak as another one, or be heard
/// although the guide has muted the visitor.
bool SpeaksAlready(const std::string& voice, const PlayerScript& asking) {
    return !voice.empty() && std::ranges::any_of(Control().GetPlayers(), [&](PlayerScript* user) {
        return user != &asking && *user->voiceId == voice;
    });
}

void TakePose(Object& mimic, const Object& from) {
    mimic.SetPosition(from.Position());
    mimic.SetRotation(from.Rotation());
}

} // namespace

std::string TourNodePan::ShownTour() const {
    return TourTitle == TourXml ? NameOfFolder(TourXml) : ProjectTranslation::GetTranslation(TourTitle);
}

PlayerScript& PlayerScript::Build() {
    Object& user = Object::Create("User", Control().playerParent.Get());
    Object &view = Object::Create("View", user), &laser = Object::Create("Laser", user);
    Object &reticle = Object::Create("Reticle", user), &zoom = Object::Create("Zoom", user);
    Object& laserEnd = Object::Create("LaserEnd", user);
    LaserMimic::Build(laser, laserEnd);
    auto& script = user.Add<PlayerScript>();
    // New ones come last: older versions leave them out.
    for (Object* part : {&view, &laser, &reticle, &zoom}) script.SharePose(*part);
    script.playerViewMimic = view;
    script.playerLaserMimic = laser;
    script.playerReticleMimic = reticle;
    script.playerZoomMimic = zoom;
    script.laserEnd = laserEnd;
    return script;
}

PlayerScript::PlayerScript() {
    CmdSetVRActive.Does([this](bool on) { vrActive = on; });
    CmdSetVoiceId.Does([this](std::string name) {
        if (!SpeaksAlready(name, *this)) voiceId = std::move(name);
    });
    CmdSetController.Does([this](std::string name) { controllerName = std::move(name); });
    CmdSetControllerHide.Does([this](bool on) { controllerHide = on; });
    CmdMenuActive.Does([this](std::string page) { menuActive = std::move(page); });
    CmdJoin.Does([this](bool on) {
        if (isJoined == on) return;
        isJoined = on;
        on ? TieNewcomer(*this) : Untie(*this);
    });
    CmdFollowMe.Does([this](bool on) { SetFollowMe(*this, on); });
    CmdLockUsers.Does([this](bool on) { SetLock(*this, on); });
    CmdTourNodePanChange.Does([this](TourNodePan place) { tourNodePan = std::move(place); });
    CmdSetQuestionMode.Does([this](QuestionMode mode) { hasQuestion = mode != QuestionMode::None; });
    CmdSetGaze.Does([this](bool on) { usesGaze = on; });
    CmdPointAt.Does([this](SharedPoint point) { pointsAt = std::move(point); });
    CmdSetName.Does([this](const std::string& name) {
        PlayerDetails details = *playerDetails;
        details.playerName = CutUtf16(name, longestName);
        playerDetails = std::move(details);
    });
    ListenToValues();
}

std::string PlayerScript::ShownName() const {
    bool unnamed = isHost && Name() == preferences.serverUserNameDefault.Get();
    return unnamed ? LanguageTools::GetTranslation("Session/TheGuide") : Name();
}

bool PlayerScript::IsWith(const PlayerScript& other) const {
    return tourNodePan->IsSamePlace(*other.tourNodePan) && *menuActive == *other.menuActive;
}

// On the server, before other devices know of the user.

void PlayerScript::OnStartServer() {
    randomSeedBase = GenerateSeed();
    isMicAllowed = Control().userDefaults.isMicAllowed;
    isSoundAllowed = Control().userDefaults.isSoundAllowed;
    auto request = Owner() ? CustomAuthenticator::connectionAuthInfo.find(Owner()->id)
                           : CustomAuthenticator::connectionAuthInfo.end();
    if (request == CustomAuthenticator::connectionAuthInfo.end())
        return Log::Error("S [PlayerScript OnStartServer] Nobody has asked to join for this user");
    PlayerDetails details{
        .playerName = CutUtf16(request->second.authUsername, longestName),
        .passHash = request->second.authPassword,
        .connId = Owner()->id,
        .ip = Owner()->address,
        .deviceSerial = CutUtf16(request->second.authSerial, longestName),
        .autoJoin = request->second.authAutoJoin,
    };
    if (Owner()->IsHost()) {
        for (auto* role : {&isHost, &isGuide, &isViewer}) *role = true;
    } else {
        isGuide = Customization::Get().appSessionSettings.nameMakesGuide && SoundsLikeGuide(details.playerName);
    }
    playerDetails = std::move(details);
    isJoined = isHost || playerDetails->autoJoin;
    if (!isHost && isJoined) TieNewcomer(*this);
}

// On every device.

void PlayerScript::Start() {
    GetObject().SetName(playerDetails->deviceSerial);
    OnNameChanged();
    if (!IsLocalPlayer()) return;
    XRManager::The().xrActiveStateChange.Add(*this, [this](bool active) { CmdSetVRActive(active); });
    CmdSetVRActive(XRManager::vrActive);
}

void PlayerScript::OnStartClient() {
    Log::Info("C [PlayerScript] {} is here", Name());
    if (IsLocalPlayer()) BecomeLocalUser();
    onUserStarted(*this);
    clientStarted = true;
    TellWhatChanged();
}

void PlayerScript::BecomeLocalUser() {
    Control().localPlayer = LiveView::The().localPlayer = SyncStateManager::The().localPlayer = this;
    isViewed = true;
    toldName = Name();
    if (Control().voiceChat) {
        CmdSetVoiceId(Control().voiceChat->LocalPlayerName());
        Control().MuteMic(true);
    }
    if (auto& way = WayToOthers::The(); !NodeState::currentNodeId.empty())
        way.UpdatePlayerPano(TourState::currentTourXml, NodeState::currentNodeId, way.OwnPlace().Pan);
    if (auto* quiz = QuizManager::Instance()) {
        CmdSetQuestionMode(quiz->ActiveQuestionMode());
        Control().ReportScore(quiz->LatestScore().raw);
    }
}

void PlayerScript::OnStopClient() {
    Log::Info("C [PlayerScript] {} has left", Name());
    clientStarted = false;
    if (IsLocalPlayer()) {
        for (auto* link : {&isFollowing, &isLockedBy}) *link = nullptr;
        RemoteControl::TellSkin("lumo_is_following", false);
        Control().LockUser(nullptr);
        Control().localPlayer = LiveView::The().localPlayer = SyncStateManager::The().localPlayer = nullptr;
        AlignTools::ShowModePanels(RemoteControl::ServerMode::Off);
    }
    onUserStopped(*this);
}

void PlayerScript::Update() {
    if (!clientStarted) return;
    if (!IsLocalPlayer()) return ShowPointer();
    if (bool gaze = GazeControl::timerActive; std::exchange(toldGaze, gaze) != gaze) CmdSetGaze(gaze);
    // The device has joined by itself before its next user types a name.
    if (auto name = CustomAuthenticator::OwnName(isHost); toldName != name) CmdSetName(toldName = name);
    if (LiveView::The().IsAway()) return; // this is another user's page
    std::string page = WayToOthers::OwnMenuPage();
    if (toldMenu != page) CmdMenuActive(toldMenu = page);
}

void PlayerScript::LateUpdate() {
    Camera* camera = Camera::Main();
    if (!IsLocalPlayer() || !camera) return;
    if (broadcastLaser) TellPoint();
    // While this device shows another user's view, its camera does not show the direction of its own user.
    if (!isViewed) return;
    const Object& head = camera->GetObject();
    TakePose(*playerViewMimic, head);
    playerZoomMimic->SetLocalPosition({0, camera->fieldOfView, 0});
    if (!ControllerHandler::activeLaserTransform) return PointWithMouse(head);
    TakePose(*playerLaserMimic, *ControllerHandler::activeLaserTransform);
    if (ControllerHandler::activeReticle) playerReticleMimic->SetPosition(ControllerHandler::activeReticle->Position());
}

/// A mouse has no laser: to the others it looks as if a hand below the eyes pointed there.
void PlayerScript::PointWithMouse(const Object& head) const {
    constexpr float aside = 0.15f, below = 0.25f;
    auto point = WorldSpaceMouse::PointedAt();
    if (!point) return;
    glm::vec3 hand = head.Position() + aside * head.Right() - below * head.Up();
    playerLaserMimic->SetPosition(hand);
    playerLaserMimic->SetRotation(LookRotation(*point - hand));
    playerReticleMimic->SetPosition(*point);
}

/// Also of what the guide's lock keeps the pointer from pressing.
void PlayerScript::TellPoint() {
    if (Time::Real() - lastPoint < SharedPose::interval) return;
    lastPoint = Time::Real();
    // The station's user points with the mouse alone: a laser there may be that of a user whose view is shown.
    const Object* laser = isHost ? nullptr : ControllerHandler::activeLaserTransform.Get();
    auto hits = laser ? Pointers::Get().AllAlong({laser->Position(), laser->Forward()})
                      : Pointers::Get().AllAt(InputHelper::MousePosition());
    SharedPoint now = hits.empty() ? SharedPoint() : SharedPoint::On(hits.front());
    if (now != toldPoint) CmdPointAt(toldPoint = now);
}

void PlayerScript::ShowPointer() {
    bool shown = ShowsLaser();
    ShowLaserMimic(shown);
    auto next = shown ? pointsAt->Here() : std::nullopt;
    // It comes in steps, some 20 a second.
    if (next && pointHere) next = glm::mix(*pointHere, *next, float(std::min(1.0, 20 * Time::Delta())));
    pointHere = next;
    laserEnd->SetPosition(pointHere.value_or(playerReticleMimic->Position()));
}

void PlayerScript::ShowLaserMimic(bool show) {
    if (isHost) {
        if (auto* mouse = WorldSpaceMouse::Instance(); mouse && IsLocalPlayer()) mouse->CmdActivateHostMouse(show);
        return;
    }
    playerLaserMimic->Child("LaserPointer")->SetActive(show && !IsLocalPlayer());
}

// Reactions to the values. They wait until the user has started on this device, and then run once for all values.

template <class T, class F> void PlayerScript::WhenChanged(Replicated<T>& value, F react) {
    value.OnChange([this, react](auto&, auto&) {
        if (clientStarted && isJoined) (this->*react)();
    });
}

void PlayerScript::ListenToValues() {
    playerDetails.OnChange([this](auto&, auto&) {
        if (clientStarted) OnNameChanged();
    });
    isJoined.OnChange([this](bool, bool) {
        if (clientStarted) TellWhatChanged();
    });
    WhenChanged(isGuide, &PlayerScript::OnJoinOrGuideChanged);
    WhenChanged(broadcastLaser, &PlayerScript::OnBroadcastLaserChanged);
    WhenChanged(followMe, &PlayerScript::OnLeadingChanged);
    WhenChanged(isLocking, &PlayerScript::OnLeadingChanged);
    WhenChanged(menuActive, &PlayerScript::OnMenuActiveChanged);
    WhenChanged(isMicAllowed, &PlayerScript::OnMicAllowed);
    WhenChanged(isSoundAllowed, &PlayerScript::OnSoundsAllowed);
    WhenChanged(score, &PlayerScript::OnScoreChanged);
    WhenChanged(usesGaze, &PlayerScript::OnGazeChanged);
    tourNodePan.OnChange([this](const TourNodePan& before, const TourNodePan& now) {
        if (!clientStarted || !isJoined) return;
        if (before.TourXml != now.TourXml && LeadsThisDevice()) WayToOthers::The().ForgetFailure();
        OnTourNodePanChanged();
    });
    hasQuestion.OnChange([this](bool, bool) { onStatusChanged(*this); });
    isFollowing.OnChange([this](auto*) {
        if (clientStarted) OnFollowingChanged();
    });
    isLockedBy.OnChange([this](auto*) {
        if (clientStarted) OnLockedByChanged();
    });
}

void PlayerScript::TellWhatChanged() {
    OnJoinOrGuideChanged();
    OnLockedByChanged();
    OnBroadcastLaserChanged();
    OnSoundsAllowed();
    if (!isJoined) return;
    for (auto react : {&PlayerScript::OnLeadingChanged, &PlayerScript::OnFollowingChanged,
                       &PlayerScript::OnMenuActiveChanged, &PlayerScript::OnMicAllowed, &PlayerScript::OnScoreChanged,
                       &PlayerScript::OnGazeChanged, &PlayerScript::OnTourNodePanChanged})
        (this->*react)();
}

void PlayerScript::OnNameChanged() {
    playerLaserMimic->GetBelow<LaserMimic>(true)->SetName(Name());
    onStatusChanged(*this);
}

void PlayerScript::OnJoinOrGuideChanged() {
    if (IsLocalPlayer()) {
        // A user who takes no part neither speaks to the others nor hears them.
        if (!isJoined && Control().voiceChat) Control().MuteMic(true);
        Control().MuteSpeaker(!isJoined);
        AlignTools::ShowModePanels(Control().serverMode);
    }
    onStatusChanged(*this);
    onRolesChanged();
}

/// A user who goes on alone sees no other pointers. From another place, they would seem to point at something here.
bool PlayerScript::ShowsLaser() const {
    const PlayerScript* local = Control().localPlayer.Get();
    const PlayerScript* watched = LiveView::The().viewingPlayer.Get();
    return broadcastLaser && isJoined && local && local->isJoined && watched != this &&
           IsWith(watched ? *watched : *local);
}

void PlayerScript::OnBroadcastLaserChanged() {
    if (IsLocalPlayer()) ShowLaserMimic(broadcastLaser && isJoined);
    onRolesChanged();
}

void PlayerScript::OnLeadingChanged() { onStatusChanged(*this); }

void PlayerScript::OnFollowingChanged() {
    if (IsLocalPlayer()) {
        WayToOthers::The().ForgetFailure();
        if (isFollowing) WayToOthers::The().MatchPano(*isFollowing.Get());
        RemoteControl::TellSkin("lumo_is_following", bool(isFollowing));
    }
    onStatusChanged(*this);
}

void PlayerScript::OnLockedByChanged() {
    if (IsLocalPlayer()) Control().LockUser(isLockedBy);
}

/// Whether this device goes where the user goes. While it shows another one's view, nobody else leads it.
bool PlayerScript::LeadsThisDevice() const {
    const PlayerScript* local = Control().localPlayer.Get();
    if (!local || local == this) return false;
    if (LiveView::The().IsAway()) return LiveView::The().viewingPlayer == this;
    return local->isLockedBy == this || local->isFollowing == this;
}

void PlayerScript::OnTourNodePanChanged() {
    PlayerScript* local = Control().localPlayer.Get();
    bool atOnce = local && local->isLockedBy == this && !LiveView::The().IsAway();
    if (LeadsThisDevice() && (atOnce || menuActive->empty())) WayToOthers::The().MatchPano(*this);
    onRolesChanged();
}

void PlayerScript::OnMenuActiveChanged() {
    if (LeadsThisDevice()) WayToOthers::The().MatchMenu(*this);
}

void PlayerScript::OnMicAllowed() {
    if (!IsLocalPlayer() || !Control().voiceChat) return;
    bool leads = isHost || isGuide;
    Control().voiceChat->SetTriggerEnabled(isMicAllowed || leads);
    if (!isMicAllowed && !leads) Control().MuteMic(true);
}

void PlayerScript::OnSoundsAllowed() {
    if (IsLocalPlayer()) Control().SetSoundsVolume(isSoundAllowed || !isJoined ? 1 : 0);
}

void PlayerScript::OnScoreChanged() {
    if (LiveView::The().viewingPlayer == this)
        if (auto* quiz = QuizManager::Instance()) quiz->SetState(fmt::format(R"({{"userScore": {}}})", *score));
    onStatusChanged(*this);
}

void PlayerScript::OnGazeChanged() {
    if (!IsLocalPlayer()) playerLaserMimic->GetBelow<LaserMimic>(true)->ShowLine(!usesGaze);
}

} // namespace lumora
