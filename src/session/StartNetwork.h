#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "session/joining/CustomNetworkDiscovery.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Starts and ends this device's part in a guided session: the guide's station is the server, and all other devices
/// look for one. A headset joins the first station of its own project by itself, and does so again whenever the
/// connection is lost.
class StartNetwork : public Component, public Singleton<StartNetwork> {
public:
    // For the guide's station.
    /// Port 0: the port in the user's preferences.
    void StartServer(int port = 0);
    void StopServer();
    bool ServerRuns() const;

    // For all other devices.
    /// An empty address means the first station that answers now or, if none does, the one that the user has typed.
    /// Whoever is connected with that station, or names none, stays connected and takes part again.
    void ConnectToServer(std::string_view address = {});
    /// The device does not reconnect until the user connects again.
    void DisconnectFromServer();
    /// The address in its full form, "kcp://192.168.1.20:7777"; empty when it is invalid.
    static std::string ValidateAddress(std::string_view address);
    bool ClientIsConnected() const { return clientIsConnected; }

    // For the interface.
    /// In the user's language.
    const std::string& StatusText() const { return statusText; }
    const std::string& ServerStatusText() const { return serverStatusText; }
    /// Raised when one of the texts has changed, or when other actions are possible.
    static inline Event<> onStatusChanged;
    /// Raised on clients.
    static inline Event<> onConnected, onDisconnected;

    // Called by the network manager.
    void NetOnClientConnect();
    void NetOnDisconnectedFromServer();
    void NetOnStopClient();
    void NetOnStartServer();
    void NetOnStopServer();
    /// Call this when the station refuses this device, with the reason: then it is asked less often.
    void MarkAddressDirty(std::string message);

    void Awake() override;
    void Start() override;
    void Update() override;

private:
    void OnDiscoveredServer(const DiscoveryResponse& response);
    bool HasRoomForStation();
    void FollowOwnAddress();
    bool ConnectsByItself() const;
    Routine JoinWhoAnswers();
    void ConnectTo(std::string address);
    Routine Connect(std::string host, int port);
    void ResetErrors();
    void SetStatusText(std::string_view term, const std::vector<std::string>& arguments = {});
    void SetServerStatusText(std::string_view term);

    /// Stations by their addresses.
    std::map<std::string, DiscoveryResponse> discoveredServers;
    /// This station's address: "192.168.1.20:7777".
    std::string serverAddress;
    /// In a form for users: the address of the station that is being tried, and of the last one that has refused this
    /// device.
    std::string displayServerAddress, lastServerErrorAddress;
    bool clientIsConnected = false, forcedDisconnect = false;
    double lastConnectionCheck = 0, reconnectTime = 3, lastAddressCheck = 0;
    std::string statusText, serverStatusText;
    RoutineHandle connecting;
};

} // namespace lumora
