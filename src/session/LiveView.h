#pragma once

#include "session/PlayerScript.h"
#include "session/WayHome.h"

namespace lumora {

/// Lets the guide's station look through a user's eyes: the station goes where that user goes, repeats the clicks and
/// keeps the film's time. In the same way, the others repeat every click of a guide who locks them.
class LiveView : public NetworkComponent, public Singleton<LiveView> {
public:
    /// A click that another device repeats.
    struct LiveClick {
        uint32_t fromPlayerId = 0;
        std::string description, target, component, method, parameters;
        /// Whether this tells the position of a film or a scroll area. These come again every second.
        bool IsReport() const { return method == "ReceiveSync" || component == "ScrollWatcher"; }
        static auto Fields(auto& of) {
            return std::tie(of.fromPlayerId, of.description, of.target, of.component, of.method, of.parameters);
        }
    };
    /// The state of a user's film.
    struct LiveVideoSync {
        uint32_t fromPlayerId = 0;
        std::string componentPath, url;
        bool isPlaying = false;
        double currentTime = 0;
        static auto Fields(auto& of) {
            return std::tie(of.fromPlayerId, of.componentPath, of.url, of.isPlaying, of.currentTime);
        }
    };
    /// The greatest difference in seconds between the station's film and the user's.
    static constexpr double syncVideoThreshold = 1;

    /// Connects the station to the user whom it views, or to nobody. For the station alone.
    Command<PlayerScript*> CmdPlayerIsViewing{this, "CmdPlayerIsViewing", From::Anyone};

    static inline bool isAvailable = false;
    Ref<PlayerScript> localPlayer;
    /// The user whom this station views; null for nobody.
    Ref<PlayerScript> viewingPlayer;
    /// The user whose view broke off, and who is viewed again after coming back.
    std::string reconnectToPlayerName;
    /// Whether this device shows another user's place, or is on its way back from there. Then its own user leads
    /// nobody.
    bool IsAway() const { return wayHome && wayHome->IsAway(); }
    /// The tour to which this device returns, or else the open one.
    const Address& OwnTour() const { return wayHome->OwnTour(); }
    /// Whether what this device shows is also around its own user, who may then point at it.
    bool ShowsOwnPlace() const;

    explicit LiveView(NetworkManager& manager);

    /// Set by the view of a headset's picture, which may cover this one: ends it. False when there is none.
    static inline std::function<bool()> endPicture;
    /// The view of a user begins to show.
    static inline Event<> onViewBegins;
    /// False when the user can't be viewed.
    bool ViewUser(PlayerScript* targetPlayer);
    /// Also returns to this user's own place. Unless `forceStop` is off, the viewed user is not viewed again after
    /// coming back.
    void StopViewing(bool forceStop = true);

    /// Offers a click of this device to the session, which ignores it when nobody repeats it.
    void SendClick(std::string_view description, std::string_view target, std::string_view component,
                   std::string_view method, std::string_view parameters);
    void SendVideoSync(const Object& player, std::string_view url, bool playing, double time);

    /// After the view has been turned, before pointers are placed.
    static constexpr int updateOrder = 40;
    void Awake() override;
    void OnEnable() override { isAvailable = true; }
    void Update() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    void StartViewing(PlayerScript& target);
    void TakeUpBrokenView();
    void TellWhetherReading();
    void LeaveView();
    void TakeBackView() const;
    void FollowHeadset() const;
    void OnLiveClickServer(Connection& from, const LiveClick& click);
    void OnLiveClickClient(const LiveClick& click);
    bool IsKnownHere(const LiveClick& click) const;
    void OnVideoSyncServer(Connection& from, const LiveVideoSync& sync);
    void OnVideoSyncClient(const LiveVideoSync& sync);
    void LogSyncError(std::string text);

    NetworkManager& manager;
    Ref<WayHome> wayHome;
    /// Tells the viewed user's device from others with the same name.
    std::string reconnectToDevice;
    /// This user's own pointer before viewing began.
    std::string localPlayerControllerName;
    double viewingSince = 0;
    bool toldReading = false;
    std::string lastSyncError;
};

} // namespace lumora
