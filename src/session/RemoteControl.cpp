#include "session/RemoteControl.h"

#include "engine/base/Log.h"
#include "engine/peers/NetworkManager.h"
#include "engine/peers/VoiceChat.h"
#include "engine/scene/World.h"
#include "engine/sound/SoundMixer.h"
#include "foundation/edition/Customization.h"
#include "learning/quiz/QuizManager.h"

namespace lumora {

static void ShowIcon(const Ref<VRButton>& button, bool on) {
    if (button) button->ChangeButtonIcon(on);
}

static bool MicrophonesAllowed() {
    if (Customization::Get().appSettings.allowMicrophone) return true;
    Log::Warning("C [RemoteControl MuteMic] Microphones are disabled in app settings!");
    return false;
}

RemoteControl::RemoteControl() = default;

void RemoteControl::Awake() {
    if (!Claim(*this)) return;
    SetEnabled(false); // until there is a session
    PlugIn();
    playerParent = World::Get().Find("NetworkPlayers");
}

void RemoteControl::OnEnable() { isAvailable = true; }
void RemoteControl::OnDisable() { isAvailable = false; }

std::vector<PlayerScript*> RemoteControl::GetPlayers() const {
    return playerParent ? playerParent->GetAllBelow<PlayerScript>() : std::vector<PlayerScript*>();
}

PlayerScript* RemoteControl::GetPlayerScript(uint32_t id) const {
    return Manager() ? Manager()->Find<PlayerScript>(id) : nullptr;
}

// Panels.

void RemoteControl::ActivatePanel(const Ref<CanvasGroup>& panel, bool on) {
    if (!panel) return;
    panel->interactable = on;
    panel->alpha = on ? 1 : 0;
    panel->GetObject().SetActive(on);
}

void RemoteControl::ShowModePanels(ServerMode mode) {
    bool guide = localPlayer && localPlayer->isGuide, joined = localPlayer && localPlayer->isJoined;
    bool guided = mode == ServerMode::Guided, leads = guide && (mode == ServerMode::Viewer || (guided && joined));
    HidePanel(playerOfflinePanel);
    ActivatePanel(joinPanel, guided && !joined);
    ActivatePanel(playerPanel, guided && joined && !guide);
    ActivatePanel(guidePanel, leads && (!guided || Customization::Get().appSettings.allowRemoteControl));
    ActivatePanel(userPanel, leads);
    ShowIcon(playerUserlistButton, leads);
    ShowIcon(guideUserlistButton, leads);
}

void RemoteControl::ToggleUserPanel() {
    if (!userPanel) return;
    bool on = !userPanel->GetObject().Active();
    ActivatePanel(userPanel, on);
    ShowIcon(playerUserlistButton, on);
    ShowIcon(guideUserlistButton, on);
}

// What the buttons do.

void RemoteControl::JoinSession() {
    if (localPlayer) localPlayer->JoinSession();
}

void RemoteControl::LeaveSession() {
    if (localPlayer) localPlayer->LeaveSession();
}

void RemoteControl::ToggleMuteMic() {
    if (MicrophonesAllowed() && voiceChat) MuteMic(!voiceChat->IsMuted());
}

void RemoteControl::MuteMic(bool mute) {
    if (!MicrophonesAllowed()) return;
    CmdEnableMic(localPlayer.Get(), !mute);
    if (voiceChat) voiceChat->SetMuted(mute);
    ShowIcon(guideMicButton, !mute);
    ShowIcon(playerMicButton, !mute);
}

void RemoteControl::ToggleOtherMics() {
    if (MicrophonesAllowed() && localPlayer) CmdAllowOtherMics(!localPlayer->isMicAllowed);
}

void RemoteControl::ToggleSoundsEveryone() {
    if (localPlayer) CmdSetSoundsEveryone(!localPlayer->isSoundAllowed);
}

void RemoteControl::ToggleSpeaker() {
    float& volume = SoundMixer::Get().masterVolume;
    bool on = volume <= 0.1f;
    volume = on ? 1 : 0;
    ShowIcon(guideSpeakerButton, on);
    ShowIcon(playerSpeakerButton, on);
}

void RemoteControl::MuteSpeaker(bool mute) {
    if (voiceChat) voiceChat->SetDeafened(mute);
}

void RemoteControl::SetSoundsVolume(float) {}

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
    localPlayer->CmdFollowMe(true);
    localPlayer->CmdLockUsers(true);
}

void RemoteControl::ToggleGuideMode(PlayerScript& user) { CmdSetGuide(&user, !user.isGuide); }
void RemoteControl::ToggleLaser(PlayerScript& user) { CmdSetLaser(&user, !user.broadcastLaser); }

void RemoteControl::ResetOwnScoreRequest() { ShowPanel(resetScorePanel); }
void RemoteControl::CancelResetScore() { HidePanel(resetScorePanel); }
void RemoteControl::ResetOwnScore() {
    if (auto* quiz = QuizManager::Instance()) quiz->ResetScore();
    HidePanel(resetScorePanel);
}

// Going where others are.

void RemoteControl::UpdatePlayerPano(std::string_view, std::string_view, std::string_view) {}
void RemoteControl::MatchPano(PlayerScript&) {}
void RemoteControl::MatchMenu(PlayerScript&) {}
void RemoteControl::LockUser(PlayerScript*) {}

SessionStatus RemoteControl::Status() const { return {.available = isAvailable}; }

} // namespace lumora
