#include "session/RemoteControl.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Log.h"
#include "engine/net/LocalAddress.h"
#include "engine/peers/NetworkManager.h"
#include "engine/peers/VoiceChat.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/World.h"
#include "engine/sound/SoundMixer.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/Quiz.h"
#include "foundation/preferences/Preferences.h"
#include "learning/quiz/QuizManager.h"
#include "session/CameraSync.h"
#include "session/UserLinks.h"
#include "session/WayToOthers.h"
#include "session/mirroring/GuiArrowsControl.h"
#include "session/mirroring/StateKinds.h"
#include "session/panels/AlignTools.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "tour/WayOut.h"
#include "ui/dialogs/ViewMessage.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

[[maybe_unused]] static const bool scoreCanBeReset = MethodTable::Add<RemoteControl>(
    "ResetOwnScoreRequest", [](RemoteControl& session, auto) { session.ResetOwnScoreRequest(); });

namespace {

/// A volume below this counts as off.
constexpr float quietestVolume = 0.1f;

bool MicrophonesAllowed() {
    if (Customization::Get().appSettings.allowMicrophone) return true;
    Log::Info("C [RemoteControl MuteMic] Microphones are disabled in app settings!");
    return false;
}

void SetFact(std::string_view variable, bool value) {
    SkinVariables::SetVariableValue(variable, VariableOperation::Set, value ? "true" : "false", true, true);
}

/// Whether a device may speak under this name. It is checked on the server, so that a muted user can't get around it
/// with a modified program.
bool MaySpeak(const Connection& from, std::string_view name) {
    auto* user = dynamic_cast<PlayerScript*>(from.user.Get());
    return user && user->isJoined && *user->voiceId == name && user->isMicEnabled &&
           (user->isMicAllowed || user->isGuide || user->isHost);
}

/// Whoever takes no part hears nothing either: the list of users says so to the others.
bool MayListen(const Connection& to) {
    auto* user = dynamic_cast<PlayerScript*>(to.user.Get());
    return user && user->isJoined;
}

} // namespace

RemoteControl& RemoteControl::Build(NetworkManager& manager) {
    Object& users = Object::Create("NetworkPlayers");
    auto& control = Object::Create("RemoteControl").Add<RemoteControl>();
    control.GetObject().Add<WayToOthers>();
    control.playerParent = users;
    manager.ReceiveOnClient<ResetQuiz>([](auto&) {
        if (auto* quiz = QuizManager::Instance()) quiz->ResetScore();
    });
    if (Customization::Get().appSettings.allowMicrophone)
        control.voiceChat = Object::Create("VoiceChat").Add<VoiceChat>(manager);
    if (VoiceChat* chat = control.voiceChat.Get()) {
        chat->maySpeak = MaySpeak;
        chat->mayListen = MayListen;
        chat->onNoMicrophone.Add(control, [&control] {
            control.MuteMic(true);
            ViewMessage::ShowMessageAfterLoad(LanguageTools::GetTranslation("Session/NoMicrophone"), 5);
        });
    }
    return control;
}

RemoteControl::RemoteControl() { ListenToCommands(); }

void RemoteControl::Awake() {
    if (!Claim(*this)) return;
    SetEnabled(false); // disabled until there is a session
    PlugIn();
    serverMode.OnChange([this](ServerMode, ServerMode mode) {
        if (localPlayer) AlignTools::ShowModePanels(mode);
    });
    PlayerScript::onUserStarted.Add(*this, [this](PlayerScript& user) {
        if (!user.IsLocalPlayer()) return;
        tellingWhoLeads.Stop(); // of a session that has ended before a tour stood
        tellingWhoLeads = StartRoutine(TellWhoLeadsHere());
    });
    QuizManager::onScore.Add(*this, [this](float points) { ReportScore(points); });
    QuizManager::OnActiveQuestionModeChanged.Add(*this, [this](QuestionMode mode) {
        if (localPlayer && !LiveView::The().IsAway()) localPlayer->CmdSetQuestionMode(mode);
    });
    joinsAtStart = preferences.autoJoin.Get();
    EventManager::onNextVisitor.Add(*this, [this](bool saidSo) {
        // Whoever says that they are somebody else may have pressed these buttons just before.
        if (!saidSo) BeginForNext();
    });
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) {
        // A new tour's variables have their first values, and only changes are sent to the skin: so this is set again.
        SetFact("lumo_is_controlled", Status().locked);
        SetFact("lumo_is_following", Status().following);
    });
}

void RemoteControl::OnStartServer() {
    userDefaults = {};
    serverMode = ServerMode::Guided;
}

void RemoteControl::OnDisable() {
    isAvailable = false;
    reportedScore.reset(); // the next session does not know the score yet
    SetSoundsVolume(1);
    HearAgain();
}

/// For whoever no longer has the button that turns the sound on again, or has not switched it off.
void RemoteControl::HearAgain() {
    if (speakerOff && SoundMixer::Instance() && SoundMixer::Get().masterVolume <= quietestVolume) ToggleSpeaker();
}

std::vector<PlayerScript*> RemoteControl::GetPlayers() const {
    std::vector<PlayerScript*> players;
    if (playerParent)
        for (Object* user : playerParent->Children())
            if (auto* player = user->Get<PlayerScript>()) players.push_back(player);
    return players;
}

PlayerScript* RemoteControl::GetPlayerScript(uint32_t id) const {
    return Manager() ? Manager()->Find<PlayerScript>(id) : nullptr;
}

PlayerScript* RemoteControl::GetPlayerByUserPanelIndex(int index) const {
    for (PlayerScript* player : GetPlayers())
        if (!player->isHost && --index == 0) return player;
    return nullptr;
}

Routine RemoteControl::TellWhoLeadsHere() {
    // A guide who is followed leads out of it at once.
    bool hasOwnTour = !TourState::currentTourXml.empty();
    PlayerScript* guide = nullptr;
    co_await Until([&] {
        auto users = GetPlayers();
        auto host = std::ranges::find_if(users, [](auto* user) { return bool(user->isHost); });
        guide = host == users.end() ? nullptr : *host;
        return guide && localPlayer && localPlayer->isJoined && NodeState::tourLoaded;
    });
    const std::string& station = guide->playerDetails->deviceSerial;
    bool isNews = std::exchange(knownStation, station) != station;
    bool wasBrought = localPlayer->isFollowing && !hasOwnTour;
    if (!isNews || wasBrought || localPlayer->isLockedBy || localPlayer->isHost) co_return;
    ViewMessage::ShowMessageAfterLoad(
        LanguageTools::GetTranslation("Session/JoinedByItself", {}, {AsPlainLetters(guide->ShownName())}), 8);
}

// The station's actions for others.

bool RemoteControl::SenderLeads() const {
    auto* user = dynamic_cast<PlayerScript*>(Sender().user.Get());
    if (Sender().IsHost() || (user && user->isGuide && user->isJoined)) return true;
    Log::Warning("S [RemoteControl] {} may not decide that for others", Sender().address);
    return false;
}

bool RemoteControl::SenderIs(const PlayerScript* user) const { return user && Sender().user.Get() == user; }

void RemoteControl::ListenToCommands() {
    CmdEnableMic.Does([this](PlayerScript* user, bool on) {
        if (SenderIs(user) && MicrophonesAllowed()) user->isMicEnabled = on;
    });
    CmdAllowOtherMics.Does([this](bool allowed) {
        if (!SenderLeads() || !MicrophonesAllowed()) return;
        userDefaults.isMicAllowed = allowed;
        for (PlayerScript* user : GetPlayers()) user->isMicAllowed = allowed;
    });
    CmdSetSoundsEveryone.Does([this](bool allowed) {
        if (!SenderLeads()) return;
        userDefaults.isSoundAllowed = allowed;
        for (PlayerScript* user : GetPlayers()) user->isSoundAllowed = allowed;
    });
    CmdSetGuide.Does([this](PlayerScript* user, bool on) {
        if (user && SenderLeads()) SetGuide(*user, on);
    });
    CmdSetLaser.Does([this](PlayerScript* user, bool on) {
        if (user && SenderLeads()) user->broadcastLaser = on;
    });
    CmdSetScoreForPlayer.Does([this](PlayerScript* user, int points) {
        if (user && (SenderIs(user) || SenderLeads())) SetScore(*user, points);
    });
}

void RemoteControl::SetGuide(PlayerScript& user, bool on) {
    if (user.isHost) return;
    if (!on) LetAllGo(user);
    user.isGuide = on;
}

void RemoteControl::SetScore(PlayerScript& user, int points) {
    user.score = points;
    // When a guide sets the score to 0, the user's answers are deleted. A user's own report of 0 has no such effect.
    if (points == 0 && !SenderIs(&user) && user.Owner()) Manager()->SendTo(*user.Owner(), ResetQuiz());
}

// Functions of the buttons.

// The device remembers who has left by the cross. Whatever becomes of the connection or the station, that visitor goes
// on alone until "Join"; the next one of a public screen takes part again, or not, as this device did at its start.

void RemoteControl::JoinSession() {
    preferences.autoJoin.SetForThisRun(true);
    if (localPlayer) localPlayer->JoinSession();
}

void RemoteControl::LeaveSession() {
    preferences.autoJoin.SetForThisRun(false);
    if (localPlayer) localPlayer->LeaveSession();
    HearAgain();
}

void RemoteControl::BeginForNext() {
    HearAgain();
    if (localPlayer && voiceChat) MuteMic(true);
    SessionStatus session = Status();
    if (preferences.autoJoin.Get() == joinsAtStart || session.locked || session.following) return;
    joinsAtStart ? JoinSession() : LeaveSession();
}

void RemoteControl::ToggleMuteMic() {
    if (MicrophonesAllowed() && voiceChat) MuteMic(!voiceChat->IsMuted());
}

void RemoteControl::MuteMic(bool mute) {
    if (!MicrophonesAllowed()) return;
    CmdEnableMic(localPlayer.Get(), !mute);
    if (voiceChat) voiceChat->SetMuted(mute);
}

void RemoteControl::ToggleOtherMics() {
    if (MicrophonesAllowed() && localPlayer) CmdAllowOtherMics(!localPlayer->isMicAllowed);
}

void RemoteControl::ToggleSoundsEveryone() {
    if (localPlayer) CmdSetSoundsEveryone(!localPlayer->isSoundAllowed);
}

void RemoteControl::ToggleSpeaker() {
    float& volume = SoundMixer::Get().masterVolume;
    bool on = volume <= quietestVolume;
    volume = on ? 1 : 0;
    speakerOff = !on;
}

void RemoteControl::MuteSpeaker(bool mute) {
    if (voiceChat) voiceChat->SetDeafened(mute);
}

void RemoteControl::SetSoundsVolume(float level) {
    if (level != 1 || SoundMixer::Instance()) SoundMixer::Get().backgroundVolume = level;
}

void RemoteControl::ToggleFollowMe() {
    if (!localPlayer) return;
    localPlayer->CmdFollowMe(!localPlayer->followMe);
    if (localPlayer->isLocking) localPlayer->CmdLockUsers(false);
}

void RemoteControl::ToggleLockControls() {
    if (!localPlayer) return;
    if (!localPlayer->isGuide)
        return Log::Error("C [RemoteControl ToggleLockControls] User is not a guide, locking not allowed!");
    if (localPlayer->isLocking) return localPlayer->CmdLockUsers(false);
    // All the rest opens for everybody now.
    CloseWhatHasNoState();
    localPlayer->CmdFollowMe(true);
    localPlayer->CmdLockUsers(true);
}

void RemoteControl::ToggleGuideMode(PlayerScript& user) { CmdSetGuide(&user, !user.isGuide); }
void RemoteControl::ToggleLaser(PlayerScript& user) { CmdSetLaser(&user, !user.broadcastLaser); }

void RemoteControl::ResetOwnScoreRequest() { AlignTools::The().AskToResetScore(true); }
void RemoteControl::CancelResetScore() { AlignTools::The().AskToResetScore(false); }
void RemoteControl::ResetOwnScore() {
    if (auto* quiz = QuizManager::Instance()) quiz->ResetScore();
    CancelResetScore();
}

void RemoteControl::ReportScore(float points) {
    int whole = int(std::lround(std::clamp(points, -1e9f, 1e9f)));
    if (LiveView::The().IsAway()) return; // these are another user's
    if (localPlayer && std::exchange(reportedScore, whole) != whole) CmdSetScoreForPlayer(localPlayer.Get(), whole);
}

void RemoteControl::LockUser(PlayerScript* lockingUser) {
    if (!localPlayer) return;
    if (lockingUser && !LiveView::The().IsAway()) {
        // A locked user could not close what is open here, and the others go on without it.
        if (!localPlayer->isHost) CameraSync::The().Repeat([] { WayOut::CloseAllOpened(); });
        // In the same place nothing opens anew: there a question keeps what this user has ticked.
        auto& way = WayToOthers::The();
        way.ForgetFailure();
        if (!way.OwnPlace().IsSamePlace(*lockingUser->tourNodePan)) way.MatchPano(*lockingUser);
        way.MatchMenu(*lockingUser);
    }
    ControllerHandler::The().SetControllerAvailability(Quiz::Get().IsQuestionOpen());
    AlignTools::ShowModePanels(serverMode);
    TellSkin("lumo_is_controlled", lockingUser != nullptr);
}

void RemoteControl::TellSkin(std::string_view variable, bool value) {
    if (SkinLoadState::skinParsed) SetFact(variable, value);
}

// For other parts of the program.

bool RemoteControl::IsNear(const PlayerScript& user) const {
    // A station can say anything about its users' addresses. So it is asked only where it runs on this machine itself.
    if (!localPlayer || !Manager() || !IsLoopback("http://" + Manager()->ServerAddress())) return false;
    return user.isHost || IsLoopback("http://" + user.playerDetails->ip);
}

SessionStatus RemoteControl::Status() const {
    SessionStatus status{.available = isAvailable, .cameraSynced = Customization::Get().appSessionSettings.syncCamera};
    status.repeating = GuidedSession::Unsent::Now() == GuidedSession::Reach::Repeated;
    if (!isAvailable || !localPlayer) return status;
    const PlayerScript& user = *localPlayer;
    const PlayerScript* watched = LiveView::The().viewingPlayer.Get();
    status.joined = user.isJoined;
    status.guide = user.isGuide;
    status.host = user.isHost;
    status.following = user.isFollowing;
    status.locked = user.isLockedBy;
    status.locking = user.isLocking;
    status.leaderAsks = user.isLockedBy && user.isLockedBy->hasQuestion;
    status.viewed = user.isViewedBy;
    status.viewing = user.isViewing;
    status.obeying = status.repeating && user.isLockedBy && !LiveView::The().IsAway();
    const PlayerScript* clicking = watched ? watched : user.isLockedBy.Get();
    status.near = clicking && IsNear(*clicking);
    const PlayerScript& seen = watched ? *watched : user;
    status.randomSeedBase = (seen.isLockedBy ? *seen.isLockedBy.Get() : seen).randomSeedBase;
    return status;
}

void RemoteControl::UpdatePlayerPano(std::string_view tourXml, std::string_view nodeId, std::string_view targetPan) {
    WayToOthers::The().UpdatePlayerPano(tourXml, nodeId, targetPan);
}

void RemoteControl::TakeClick(std::string_view description, const Object& target, std::string_view component,
                              std::string_view method, std::string_view parameter) {
    if (isAvailable) CameraSync::The().SendClick(description, target.ScenePath(), component, method, parameter);
}

void RemoteControl::SendVideoSync(const Object& player, std::string_view address, bool playing, double seconds) {
    if (isAvailable) LiveView::The().SendVideoSync(player, address, playing, seconds);
}

bool RemoteControl::StopWatching() {
    if (LiveView::endPicture && LiveView::endPicture()) return true;
    if (!isAvailable || !LiveView::The().viewingPlayer) return false;
    LiveView::The().StopViewing();
    return true;
}

void RemoteControl::SendArrows(glm::vec3 direction, bool show) {
    if (isAvailable) GuiArrowsControl::The().SendArrows(direction, show);
}

} // namespace lumora
