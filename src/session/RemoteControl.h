#pragma once

#include "engine/ui/Canvas.h"
#include "foundation/ports/GuidedSession.h"
#include "session/PlayerScript.h"
#include "ui/widgets/VRButton.h"

#include <string>
#include <vector>

namespace lumora {

class NetworkManager;
class VoiceChat;

/// This device's part in a guided session: its user's role, and what the buttons of this user's tools do. It rests
/// while there is no session.
class RemoteControl : public NetworkComponent, public Singleton<RemoteControl>, public GuidedSession {
public:
    enum class ServerMode { Off, Viewer, Guided };

    Replicated<float> currentStartView{this};                 ///< not used
    Replicated<ServerMode> serverMode{this, ServerMode::Off}; ///< how the session runs

    // Users may send these for themselves; for others only a guide or the station may.
    Command<PlayerScript*, bool> CmdEnableMic{this, "CmdEnableMic", From::Anyone};  ///< switched a microphone
    Command<bool> CmdAllowOtherMics{this, "CmdAllowOtherMics", From::Anyone};       ///< allows all to speak, or none
    Command<bool> CmdSetSoundsEveryone{this, "CmdSetSoundsEveryone", From::Anyone}; ///< the tour's sounds for all
    Command<PlayerScript*, bool> CmdSetGuide{this, "CmdSetGuide", From::Anyone};    ///< makes someone a guide
    /// Shows all others where the user points.
    Command<PlayerScript*, bool> CmdSetLaser{this, "CmdSetLaser", From::Anyone};
    Command<PlayerScript*, int> CmdSetScoreForPlayer{this, "CmdSetScoreForPlayer",
                                                     From::Anyone}; ///< sets the points in the quiz

    /// Whether this device takes part in a session.
    static inline bool isAvailable = false;
    /// This device's user; null until the session has made one.
    Ref<PlayerScript> localPlayer;
    /// The parent of all users.
    Ref<Object> playerParent;

    /// Makes a user's quiz start from the beginning.
    struct ResetQuiz {
        static auto Fields(auto&) { return std::tie(); }
    };

    /// The session's settings for its users, also for those who join later.
    struct UserDefaults {
        bool isMicAllowed = true, isSoundAllowed = true;
    } userDefaults;

    /// Also makes the parent of all users.
    static RemoteControl& Build(NetworkManager& manager);
    RemoteControl();

    // Users.
    /// All users in the order of the list, including the station's own.
    std::vector<PlayerScript*> GetPlayers() const;
    /// The user with this number, which records carry; null when there is none.
    PlayerScript* GetPlayerScript(uint32_t id) const;
    /// Counts from 1, without the station's own user; null when there is none.
    PlayerScript* GetPlayerByUserPanelIndex(int index) const;

    // Functions of the buttons, which stand in session/panels.
    void JoinSession();
    void LeaveSession();
    void ToggleMuteMic();
    void MuteMic(bool mute);
    /// Mutes or unmutes the microphones of all visitors.
    void ToggleOtherMics();
    void ToggleSoundsEveryone();
    /// Switches everything that is heard on this device.
    void ToggleSpeaker();
    bool IsSpeakerOff() const { return speakerOff; }
    void MuteSpeaker(bool mute);
    /// Sets the volume of the tour's own sounds, from 0 to 1.
    void SetSoundsVolume(float level);
    /// Makes all others follow this user, or stops it. This ends a lock.
    void ToggleFollowMe();
    /// Makes all others repeat this user's clicks and follow. Called again, it ends only the repeating of clicks.
    void ToggleLockControls();
    void ToggleGuideMode(PlayerScript& user);
    void ToggleLaser(PlayerScript& user);
    void ResetOwnScoreRequest();
    void ResetOwnScore();
    void CancelResetScore();

    /// Sends the points of this user's quiz to everybody.
    void ReportScore(float points);

    /// Called when another user locks this one; null: the lock has ended.
    void LockUser(PlayerScript* lockingUser);

    /// Whether a user's device is another player on this machine.
    bool IsNear(const PlayerScript& user) const;

    /// Null when the edition allows no microphones.
    Ref<VoiceChat> voiceChat;

    // For other parts of the program.
    SessionStatus Status() const override;
    void UpdatePlayerPano(std::string_view tourXml, std::string_view nodeId, std::string_view targetPan) override;
    void TakeClick(std::string_view description, const Object& target, std::string_view component,
                   std::string_view method, std::string_view parameter) override;
    void SendVideoSync(const Object& player, std::string_view address, bool playing, double seconds) override;
    bool StopWatching() override;
    void SendArrows(glm::vec3 direction, bool show) override;

    /// Sets a variable of the skin that describes this user.
    static void TellSkin(std::string_view variable, bool value);

    void Awake() override;
    void OnEnable() override { isAvailable = true; }
    void OnDisable() override;
    void OnStartServer() override;

private:
    /// Every player in a guide's network joins by itself: somebody who looks at a tour of his own reads so, once. Whom
    /// the guide has brought there knows it.
    Routine TellWhoLeadsHere();
    void ListenToCommands();
    void HearAgain();
    void BeginForNext();
    /// Whether the sender of a command may decide for others.
    bool SenderLeads() const;
    bool SenderIs(const PlayerScript* user) const;
    void SetGuide(PlayerScript& user, bool on);
    void SetScore(PlayerScript& user, int points);

    bool joinsAtStart = true;
    /// On: the sound was switched off by this session's button.
    bool speakerOff = false;
    std::optional<int> reportedScore;
    /// The station of which this user knows that it leads here.
    std::string knownStation;
    RoutineHandle tellingWhoLeads;
};

} // namespace lumora
