#pragma once

#include "engine/base/Event.h"
#include "engine/peers/NetworkComponent.h"
#include "learning/quiz/questions/QuestionTypes.h"
#include "session/SharedPoint.h"

#include <string>
#include <string_view>

namespace lumora {

/// The user's data in the request to join.
struct PlayerDetails {
    std::string playerName = "Unknown";
    std::optional<std::string> passHash;
    /// The number of the connection at the station; 0: the station's own user.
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

/// A user's place: a tour by an address that every device understands, a node, and the direction in which it was
/// entered.
struct TourNodePan {
    std::string TourXml, Node, Pan, TourTitle, NodeTitle;

    /// The tour's name for people, in the language in which this device shows it. One without a title travels with its
    /// address instead.
    std::string ShownTour() const;
    /// The place without the direction.
    std::string TourNode() const { return TourXml + "|" + Node; }
    bool IsSamePlace(const TourNodePan& other) const { return Node == other.Node && TourXml == other.TourXml; }

    static constexpr bool mayBeMissing = true;
    static auto Fields(auto& of) { return std::tie(of.TourXml, of.Node, of.Pan, of.TourTitle, of.NodeTitle); }
    /// Tours from folders of the same name differ in their title.
    bool operator==(const TourNodePan& other) const {
        return IsSamePlace(other) && Pan == other.Pan && TourTitle == other.TourTitle;
    }
};

/// A participant of a guided session; the station's own user is one too. The component stands below "NetworkPlayers" on
/// every device, and gives all of them the user's data, place, and relations to other users.
class PlayerScript : public NetworkComponent {
public:
    // The values that everybody gets, in the order in which they are sent.
    Replicated<PlayerDetails> playerDetails{this};  ///< the user's data
    Replicated<TourNodePan> tourNodePan{this};      ///< the user's place
    Replicated<bool> isJoined{this};                ///< takes part; a user who leaves stays connected
    Replicated<bool> isHost{this};                  ///< sits at the guide's station
    Replicated<bool> isGuide{this};                 ///< may lead the others
    Replicated<bool> broadcastLaser{this};          ///< shows all others where the user points
    Replicated<bool> vrActive{this, true};          ///< sees the tour as in a headset
    Replicated<std::string> voiceId{this};          ///< the user's name in the voice chat
    Replicated<bool> isViewer{this};                ///< watches others rather than a tour
    Replicated<int> randomSeedBase{this};           ///< makes users who go together get lists in the same random order
    ReplicatedLink<PlayerScript> isViewing{this};   ///< the user whose view this device shows
    ReplicatedLink<PlayerScript> isViewedBy{this};  ///< the user who shows this one's view
    Replicated<bool> followMe{this};                ///< a guide who wants to be followed
    ReplicatedLink<PlayerScript> isFollowing{this}; ///< the user whom this one follows from node to node
    Replicated<bool> isLocking{this};               ///< a guide whose clicks all others repeat
    ReplicatedLink<PlayerScript> isLockedBy{this};  ///< the guide who locks this user
    Replicated<std::string> menuActive{this};       ///< the page of the menu that the user looks at, or none
    Replicated<bool> isMicAllowed{this, true};      ///< may speak
    Replicated<bool> isMicEnabled{this};            ///< the user's microphone is on
    Replicated<bool> isSoundAllowed{this, true};    ///< hears the tour's sounds
    Replicated<bool> hasQuestion{this};             ///< has an open question
    Replicated<int> score{this};                    ///< points in the quiz
    Replicated<bool> usesGaze{this, true};          ///< clicks by looking
    Replicated<std::string> controllerName{this};   ///< the name of the user's pointer
    Replicated<bool> controllerHide{this};          ///< sees only the pointer's laser
    Replicated<int> streamLabel{this, 1001};        ///< the label of the user's picture in the stream link
    Replicated<float> streamResMultiplier{this, 0.25f}; ///< how much smaller that picture is
    Replicated<bool> streamToServer{this, true};        ///< the station gets the picture
    Replicated<bool> streamToAll{this};                 ///< everybody gets the picture
    Replicated<SharedPoint> pointsAt{this};             ///< what the user points at, while others see that

    // Reports of the user's own device to the server.
    Command<bool> CmdSetVRActive{this, "CmdSetVRActive"};             ///< went into or out of the headset
    Command<std::string> CmdSetVoiceId{this, "CmdSetVoiceId"};        ///< speaks under this name
    Command<std::string> CmdSetController{this, "CmdSetController"};  ///< points with something else
    Command<bool> CmdSetControllerHide{this, "CmdSetControllerHide"}; ///< shows or hides the controller
    Command<std::string> CmdMenuActive{this, "CmdMenuActive"};        ///< opened a page of the menu, or none
    Command<bool> CmdJoin{this, "CmdJoin"};                           ///< takes part again, or no longer
    Command<bool> CmdFollowMe{this, "CmdFollowMe"};   ///< all others follow, or stop following: for guides only
    Command<bool> CmdLockUsers{this, "CmdLockUsers"}; ///< all others repeat the clicks, or stop it: for guides only
    Command<TourNodePan> CmdTourNodePanChange{this, "CmdTourNodePanChange"}; ///< has gone to another place
    Command<QuestionMode> CmdSetQuestionMode{this, "CmdSetQuestionMode"};    ///< opened or closed a question
    Command<bool> CmdSetGaze{this, "CmdSetGaze"};                            ///< clicks by looking, or no longer
    /// Has another name now. Whether a name makes a guide is decided on joining. Older stations keep the first one.
    Command<std::string> CmdSetName{this, "CmdSetName"};
    Command<SharedPoint> CmdPointAt{this, "CmdPointAt"}; ///< points at something else

    /// Makes a new user below "NetworkPlayers", with the objects that others see.
    static PlayerScript& Build();
    PlayerScript();

    const std::string& Name() const { return playerDetails->playerName; }
    /// The name for people. A station without a name is called "guide", in the language of the device.
    std::string ShownName() const;
    /// Tells the user's device from others, also when it comes back. Computers that were copied from a single
    /// installation have the same serial number.
    std::string Device() const { return playerDetails->deviceSerial + "|" + playerDetails->ip; }
    void JoinSession() { CmdJoin(true); }
    void LeaveSession() { CmdJoin(false); }

    // State on this device only.
    /// This device shows the user's view. For its own user: it shows nobody else's.
    bool isViewed = false;
    /// Whether the viewed user reads the report of a quiz, which this device doesn't have.
    bool readsReport = false;
    /// Whether the user is in the same node or menu page as this device's user. Set by the list of users.
    bool inSameRoom = false;
    /// The user's head, the start of the user's laser, and its end.
    Ref<Object> playerViewMimic, playerLaserMimic, playerReticleMimic;
    /// Where this device shows that end instead, while it is on something that has opened here, too.
    std::optional<glm::vec3> pointHere;
    /// The vertical angle of what the user sees, in degrees; 0 when the user's device doesn't tell it, as older
    /// versions don't.
    float ViewAngle() const { return playerZoomMimic->LocalPosition().y; }
    /// For this device's own user only if that is the station's: the others see its mouse.
    void ShowLaserMimic(bool show);
    /// Whether both are in the same node, or on the same page of the menu.
    bool IsWith(const PlayerScript& other) const;

    // For the list of users.
    /// Raised when all values are there, and when the user leaves.
    static inline Event<PlayerScript&> onUserStarted, onUserStopped;
    /// Raised when a value in the user's row has changed: follows, locks, is viewed, has a question, takes part, the
    /// name, or the score.
    static inline Event<PlayerScript&> onStatusChanged;
    /// Raised when roles or places have changed, and so the actions that are possible for each user.
    static inline Event<> onRolesChanged;

    void OnStartServer() override;
    void Start() override;
    void OnStartClient() override;
    void OnStopClient() override;
    void Update() override;
    void LateUpdate() override;

private:
    void ListenToValues();
    void BecomeLocalUser();
    void PointWithMouse(const Object& head) const;
    void TellPoint();
    void ShowPointer();
    void TellWhatChanged();
    /// Calls `react` only once the user has started on this device, and takes part.
    template <class T, class F> void WhenChanged(Replicated<T>& value, F react);

    void OnNameChanged();
    void OnJoinOrGuideChanged();
    bool ShowsLaser() const;
    void OnBroadcastLaserChanged();
    void OnLeadingChanged();
    void OnFollowingChanged();
    void OnLockedByChanged();
    bool LeadsThisDevice() const;
    void OnTourNodePanChanged();
    void OnMenuActiveChanged();
    void OnMicAllowed();
    void OnSoundsAllowed();
    void OnScoreChanged();
    void OnGazeChanged();

    /// Travels as the head does. Its height is the angle of the view.
    Ref<Object> playerZoomMimic;
    /// Where the others see the laser's end.
    Ref<Object> laserEnd;
    bool clientStarted = false;
    /// The values that the server got last.
    bool toldGaze = true;
    std::string toldMenu, toldName;
    SharedPoint toldPoint;
    double lastPoint = 0;
};

} // namespace lumora
