#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "session/joining/CustomNetworkDiscovery.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Begins and ends this device's part in a guided session: the guide's station is its server, and all others look for
/// one. A headset joins the first station of its own project by itself, and again whenever it has lost it.
class StartNetwork : public Component, public Singleton<StartNetwork> {
public:
    static constexpr int defaultPort = 7777;

    // The guide's station.
    /// Port 0: the user's preference.
    void StartServer(int port = 0);
    void StopServer();
    bool ServerRuns() const;

    // All others.
    /// An empty address: the station that was found, or the one that the user has typed.
    void ConnectToServer(std::string_view address = {});
    /// And stays away until somebody connects again.
    void DisconnectFromServer();
    /// The address as it is used, "kcp://192.168.1.20:7777"; empty for one that is none.
    static std::string ValidateAddress(std::string_view address);
    bool ClientIsConnected() const { return clientIsConnected; }
    /// By their addresses.
    const std::map<std::string, DiscoveryResponse>& DiscoveredServers() const { return discoveredServers; }

    // After the user has chosen another port.
    Routine RestartServer(int newPort);
    Routine RestartClient();

    // For those who show it.
    /// In the user's language.
    const std::string& StatusText() const { return statusText; }
    const std::string& ServerStatusText() const { return serverStatusText; }
    /// One of the texts has changed, or what can be started and stopped.
    static inline Event<> onStatusChanged;
    /// As a client.
    static inline Event<> onConnected, onDisconnected;

    // Told by the network manager.
    void NetOnClientConnect();
    void NetOnDisconnectedFromServer();
    void NetOnStopClient();
    void NetOnStartServer();
    void NetOnStopServer();
    /// The station refuses us, for this reason: it is asked less often.
    void MarkAddressDirty(std::string message);

    void Awake() override;
    void Start() override;
    void Update() override;

private:
    void OnDiscoveredServer(const DiscoveryResponse& response);
    bool HasRoomForStation();
    bool ConnectsByItself() const;
    Routine Connect(std::string host, int port);
    void ResetErrors();
    void SetStatusText(std::string_view term, const std::vector<std::string>& arguments = {});
    void SetServerStatusText(std::string_view term);

    std::map<std::string, DiscoveryResponse> discoveredServers;
    /// "192.168.1.20:7777", of this station.
    std::string serverAddress;
    /// As the user knows it, of the station that is tried; and the last one that has refused us.
    std::string displayServerAddress, lastServerErrorAddress;
    bool clientIsConnected = false, forcedDisconnect = false;
    double lastConnectionCheck = 0, reconnectTime = 3;
    std::string statusText, serverStatusText;
    RoutineHandle connecting;
};

} // namespace lumora
