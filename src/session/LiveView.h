#pragma once

#include "session/PlayerScript.h"

namespace lumora {

/// The guide's station looks through one user's eyes: it goes where that user goes, repeats their clicks and keeps
/// their film's time. The same way, a guide who locks the others has them repeat every click.
class LiveView : public NetworkComponent, public Singleton<LiveView> {
public:
    /// A click that another device repeats.
    struct LiveClick {
        uint32_t fromPlayerId = 0;
        std::string description, target, component, method, parameters;
        static auto Fields(auto& of) {
            return std::tie(of.fromPlayerId, of.description, of.target, of.component, of.method, of.parameters);
        }
    };
    /// How a user's film stands.
    struct LiveVideoSync {
        uint32_t fromPlayerId = 0;
        std::string componentPath, url;
        bool isPlaying = false;
        double currentTime = 0;
        static auto Fields(auto& of) {
            return std::tie(of.fromPlayerId, of.componentPath, of.url, of.isPlaying, of.currentTime);
        }
    };
    /// Seconds by which the station's film may differ.
    static constexpr double syncVideoThreshold = 1;

    /// Ties the station to the user whom it views, or to nobody: the station's own command.
    Command<PlayerScript*> CmdPlayerIsViewing{this, "CmdPlayerIsViewing", From::Anyone};

    static inline bool isAvailable = false;
    Ref<PlayerScript> localPlayer;
    /// Whom this station views; null for nobody.
    Ref<PlayerScript> viewingPlayer;
    /// They are viewed again when they come back.
    std::string reconnectToPlayerName;

    explicit LiveView(NetworkManager& manager);

    /// False when this user can't be viewed.
    bool ViewUser(PlayerScript* targetPlayer);
    /// `forceStop`: also when they come back.
    void StopViewing(bool forceStop = false);

    /// Offers a click of this device to the session, which drops it when nobody repeats it.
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
    void LeaveView();
    void TakeBackView() const;
    void FollowHeadset() const;
    void OnLiveClickServer(Connection& from, const LiveClick& click);
    void OnLiveClickClient(const LiveClick& click);
    void OnVideoSyncServer(Connection& from, const LiveVideoSync& sync);
    void OnVideoSyncClient(const LiveVideoSync& sync);
    void LogSyncError(std::string text);

    NetworkManager& manager;
    /// How this user pointed before.
    std::string localPlayerControllerName;
    double viewingSince = 0;
    std::string lastSyncError;
};

} // namespace lumora
