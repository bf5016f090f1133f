#pragma once

#include "engine/ui/Canvas.h"
#include "foundation/ports/GuidedSession.h"
#include "session/PlayerScript.h"
#include "ui/widgets/VRButton.h"

#include <vector>

namespace lumora {

class NetworkManager;
class VoiceChat;

/// This device's part in a guided session: who its user is, which panels that user sees, and what their buttons do. It
/// rests while there is no session.
class RemoteControl : public NetworkComponent, public Singleton<RemoteControl>, public GuidedSession {
public:
    enum class ServerMode { Off, Viewer, Guided };

    Replicated<float> currentStartView{this};                 ///< in no use
    Replicated<ServerMode> serverMode{this, ServerMode::Off}; ///< how the session runs

    // A user may do these for itself; for others it must be a guide or the station.
    Command<PlayerScript*, bool> CmdEnableMic{this, "CmdEnableMic", From::Anyone};  ///< switched a microphone
    Command<bool> CmdAllowOtherMics{this, "CmdAllowOtherMics", From::Anyone};       ///< all may speak, or none
    Command<bool> CmdSetSoundsEveryone{this, "CmdSetSoundsEveryone", From::Anyone}; ///< the tour's sounds for all
    Command<PlayerScript*, bool> CmdSetGuide{this, "CmdSetGuide", From::Anyone};    ///< makes someone a guide
    Command<PlayerScript*, bool> CmdSetLaser{this, "CmdSetLaser", From::Anyone};    ///< all see where it points
    Command<PlayerScript*, int> CmdSetScoreForPlayer{this, "CmdSetScoreForPlayer",
                                                     From::Anyone}; ///< points in the quiz

    /// This device takes part in a session.
    static inline bool isAvailable = false;
    /// This device's user; null until the session knows them.
    Ref<PlayerScript> localPlayer;
    /// The parent of all users.
    Ref<Object> playerParent;

    /// How the session wants its users, those too who come later.
    struct UserDefaults {
        bool isMicAllowed = true, isSoundAllowed = true;
    } userDefaults;

    /// With the parent of all users.
    static RemoteControl& Build(NetworkManager& manager);
    RemoteControl();

    // Who is there.
    /// In the order of the list; the station's own user is one of them.
    std::vector<PlayerScript*> GetPlayers() const;
    /// By the number that a record carries; null for none.
    PlayerScript* GetPlayerScript(uint32_t id) const;
    /// Counted from 1, without the station's own; null for none.
    PlayerScript* GetPlayerByUserPanelIndex(int index) const;

    // Panels: whoever builds them puts them here. Those that are missing are left out.
    Ref<CanvasGroup> guidePanel, playerPanel, joinPanel, userPanel, resetScorePanel;
    Ref<VRButton> playerMicButton, playerSpeakerButton, playerUserlistButton, playerDisconnectButton;
    Ref<VRButton> guideFollowMeButton, guideLockButton, guideMicsButton;
    Ref<VRButton> guideMicButton, guideSoundsButton, guideSpeakerButton;
    Ref<Label> playerScoreText;
    /// Those that fit the mode and the user's role.
    void ShowModePanels(ServerMode mode);
    static inline Event<> onPanelsShown;
    static void ShowPanel(const Ref<CanvasGroup>& panel) { ActivatePanel(panel, true); }
    static void HidePanel(const Ref<CanvasGroup>& panel) { ActivatePanel(panel, false); }
    static void ActivatePanel(const Ref<CanvasGroup>& panel, bool on);
    void ToggleUserPanel();

    // What the buttons do.
    void JoinSession();
    void LeaveSession();
    void ToggleMuteMic();
    void MuteMic(bool mute);
    /// Of all users.
    void ToggleOtherMics();
    void ToggleSoundsEveryone();
    /// All that is heard on this device.
    void ToggleSpeaker();
    void MuteSpeaker(bool mute);
    /// The tour's own sounds, from 0 to 1.
    void SetSoundsVolume(float level);
    /// All follow this user's way, or nobody does. It ends a lock.
    void ToggleFollowMe();
    /// All repeat this user's clicks and follow it; again: only the clicks are free.
    void ToggleLockControls();
    void ToggleGuideMode(PlayerScript& user);
    void ToggleLaser(PlayerScript& user);
    void ResetOwnScoreRequest();
    void ResetOwnScore();
    void CancelResetScore();

    /// Points of this user's quiz, for all to see.
    void ReportScore(float points);

    // Going where others are.
    /// Tells the session where this user is now.
    void UpdatePlayerPano(std::string_view tourXml, std::string_view nodeId, std::string_view targetPan) override;
    /// Where the shown node was entered.
    const std::string& ShownPan() const { return ownPlace.Pan; }
    void MatchPano(PlayerScript& user);
    void MatchMenu(PlayerScript& user);
    /// This user is locked by another one; null: free again.
    void LockUser(PlayerScript* lockingUser);

    /// Null where the edition allows no microphones.
    Ref<VoiceChat> voiceChat;

    // What the rest of the house asks and tells the session.
    SessionStatus Status() const override;
    void TakeClick(std::string_view description, const Object& target, std::string_view component,
                   std::string_view method, std::string_view parameter) override;
    void SendVideoSync(const Object& player, std::string_view address, bool playing, double seconds) override;
    void SendArrows(glm::vec3 direction, bool show) override;

    static void ShowIcon(const Ref<VRButton>& button, bool on);
    /// A fact about this user, for the skin.
    static void TellSkin(std::string_view variable, bool value);

    void Awake() override;
    void OnEnable() override { isAvailable = true; }
    void OnDisable() override;
    void OnStartServer() override;

private:
    /// Another user's quiz begins anew.
    struct ResetQuiz {
        static auto Fields(auto&) { return std::tie(); }
    };
    void ListenToCommands();
    /// Whether the sender of a command may decide for others.
    bool SenderLeads() const;
    bool SenderIs(const PlayerScript* user) const;
    void SetGuide(PlayerScript& user, bool on);
    void SetScore(PlayerScript& user, int points);
    void OpenPlaceOf(const PlayerScript& user);
    void CatchUp();

    /// Where this user is, whether the session has heard of it or not.
    TourNodePan ownPlace;
    /// It did not open here: its nodes are not tried one after another.
    std::string failedTour;
    bool tourCameLate = false;
    /// By this session's button.
    bool speakerOff = false;
    std::optional<int> reportedScore;
};

} // namespace lumora
