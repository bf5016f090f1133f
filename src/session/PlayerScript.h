#pragma once

#include "engine/base/Event.h"
#include "engine/peers/NetworkComponent.h"
#include "foundation/ports/Quiz.h"

#include <string>
#include <string_view>

namespace lumora {

/// Who a user is, from the request to join.
struct PlayerDetails {
    std::string playerName = "Unknown";
    std::optional<std::string> passHash;
    /// As the station counts its connections; 0: its own user.
    int connId = 0;
    std::string ip, deviceSerial;
    bool reserved1 = false, reserved2 = false, autoJoin = true;

    static constexpr bool mayBeMissing = true;
    static auto Fields(auto& of) {
        return std::tie(of.playerName, of.passHash, of.connId, of.ip, of.deviceSerial, of.reserved1, of.reserved2,
                        of.autoJoin);
    }
    bool operator==(const PlayerDetails&) const = default;
};

/// Where a user is: a tour by an address that every device understands, a node, and where it was entered.
struct TourNodePan {
    std::string TourXml, Node, Pan, TourTitle, NodeTitle;

    /// The place alone.
    std::string TourNode() const { return TourXml + "|" + Node; }

    static constexpr bool mayBeMissing = true;
    static auto Fields(auto& of) { return std::tie(of.TourXml, of.Node, of.Pan, of.TourTitle, of.NodeTitle); }
    /// Titles make no difference.
    bool operator==(const TourNodePan& other) const {
        return TourXml == other.TourXml && Node == other.Node && Pan == other.Pan;
    }
};

/// One participant of a guided session, the station's own user included. It stands below "NetworkPlayers" on every
/// device, and tells all of them who the user is, where, and how users are tied to each other.
class PlayerScript : public NetworkComponent {
public:
    // What everybody knows of this user, in the order in which it travels.
    Replicated<PlayerDetails> playerDetails{this};      ///< who it is
    Replicated<TourNodePan> tourNodePan{this};          ///< where it is
    Replicated<bool> isJoined{this};                    ///< takes part; one who leaves stays connected
    Replicated<bool> isHost{this};                      ///< sits at the guide's station
    Replicated<bool> isGuide{this};                     ///< may lead the others
    Replicated<bool> broadcastLaser{this};              ///< all see where it points
    Replicated<bool> vrActive{this, true};              ///< sees the tour as in a headset
    Replicated<std::string> voiceId{this};              ///< its name in the voice chat
    Replicated<bool> isViewer{this};                    ///< watches others rather than a tour
    Replicated<int> randomSeedBase{this};               ///< shuffles lists alike for those who go together
    ReplicatedLink<PlayerScript> isViewing{this};       ///< whose view it shows
    ReplicatedLink<PlayerScript> isViewedBy{this};      ///< who shows its view
    Replicated<bool> followMe{this};                    ///< a guide who wants to be followed
    ReplicatedLink<PlayerScript> isFollowing{this};     ///< whom it follows from node to node
    Replicated<bool> isLocking{this};                   ///< a guide whose clicks all others repeat
    ReplicatedLink<PlayerScript> isLockedBy{this};      ///< that guide; its own hands are tied
    Replicated<std::string> menuActive{this};           ///< the page of the menu that it looks at, or none
    Replicated<bool> isMicAllowed{this, true};          ///< may speak
    Replicated<bool> isMicEnabled{this};                ///< its microphone is on
    Replicated<bool> isSoundAllowed{this, true};        ///< hears the tour's sounds
    Replicated<bool> hasQuestion{this};                 ///< a question is open
    Replicated<int> score{this};                        ///< points in the quiz
    Replicated<bool> usesGaze{this, true};              ///< clicks by looking
    Replicated<std::string> controllerName{this};       ///< what it points with
    Replicated<bool> controllerHide{this};              ///< sees only the laser of it
    Replicated<int> streamLabel{this, 1001};            ///< of its picture in the stream link
    Replicated<float> streamResMultiplier{this, 0.25f}; ///< how much smaller that picture is
    Replicated<bool> streamToServer{this, true};        ///< the station gets it
    Replicated<bool> streamToAll{this};                 ///< everybody does

    // What the user's own device tells the server.
    Command<bool> CmdSetVRActive{this, "CmdSetVRActive"};             ///< went into or out of the headset
    Command<std::string> CmdSetVoiceId{this, "CmdSetVoiceId"};        ///< speaks under this name
    Command<std::string> CmdSetController{this, "CmdSetController"};  ///< points with something else
    Command<bool> CmdSetControllerHide{this, "CmdSetControllerHide"}; ///< shows or hides it
    Command<std::string> CmdMenuActive{this, "CmdMenuActive"};        ///< opened a page of the menu, or none
    Command<bool> CmdJoin{this, "CmdJoin"};                           ///< takes part again, or no longer
    Command<bool> CmdFollowMe{this, "CmdFollowMe"};                   ///< all shall follow, or nobody: guides only
    Command<bool> CmdLockUsers{this, "CmdLockUsers"};                 ///< all repeat its clicks, or nobody: the same
    Command<TourNodePan> CmdTourNodePanChange{this, "CmdTourNodePanChange"}; ///< is somewhere else
    Command<QuestionMode> CmdSetQuestionMode{this, "CmdSetQuestionMode"};    ///< opened or closed a question
    Command<bool> CmdSetGaze{this, "CmdSetGaze"};                            ///< clicks by looking, or no longer

    /// A new one below "NetworkPlayers", with all that others see of a user.
    static PlayerScript& Build();
    PlayerScript();

    const std::string& Name() const { return playerDetails->playerName; }
    /// As people read it: a station that nobody has named is the guide's, in their language.
    std::string ShownName() const;
    void JoinSession() { CmdJoin(true); }
    void LeaveSession() { CmdJoin(false); }

    // On this device only.
    /// This device shows the user's view; for its own user: it shows nobody else's.
    bool isViewed = false;
    /// In the same node or menu page as this device's user; the list of users finds it out.
    bool inSameRoom = false;
    /// Where the user's head is, where the laser begins, and where it ends.
    Ref<Object> playerViewMimic, playerLaserMimic, playerReticleMimic;
    /// The station's own user has a mouse instead. Nobody sees his own.
    void ShowLaserMimic(bool show);

    // For the list of users.
    /// With all values there. The last one comes as the user goes.
    static inline Event<PlayerScript&> onUserStarted, onUserStopped;
    /// Follows, locks, is viewed or has a question, or no longer; and what else its row shows: joined, score.
    static inline Event<PlayerScript&> onStatusChanged;
    /// Roles or places have changed: what may be done with each of them, too.
    static inline Event<> onRolesChanged;

    void OnStartServer() override;
    void Start() override;
    void OnStartClient() override;
    void OnStopClient() override;
    void Update() override;
    void LateUpdate() override;

private:
    void ListenToValues();
    void BeginAsOthersDo() const;
    void BecomeLocalUser();
    void TellWhatChanged();
    /// Calls it only once the user has started here, and takes part.
    template <class T, class F> void WhenChanged(Replicated<T>& value, F react);

    void OnJoinOrGuideChanged();
    bool ShowsLaser() const;
    void OnBroadcastLaserChanged();
    void OnFollowMeChanged();
    void OnFollowingChanged();
    void OnIsLockingChanged();
    void OnLockedByChanged();
    void OnTourNodePanChanged();
    void OnMenuActiveChanged();
    void OnMicAllowed();
    void OnSoundsAllowed();
    void OnScoreChanged();
    void OnGazeChanged();

    bool clientStarted = false;
    /// What the server was told last.
    bool toldGaze = true;
    std::string toldMenu;
};

} // namespace lumora
