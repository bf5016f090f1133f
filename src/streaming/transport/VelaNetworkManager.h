#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "streaming/transport/StationGate.h"
#include "streaming/transport/VelaPacket.h"

#include <string>
#include <string_view>

namespace lumora {

class VelaClientComponent;
class VelaServerComponent;

/// This device's role on the stream link. A headset is the server, a guide's station a client.
enum class VelaNetworkType { Server = 0, Client = 1, DataStream = 2 };

/// The program's interface to the stream link: starts and ends it, sends data, and reports received ones. All pictures,
/// sounds and messages between a headset and its stations pass through here.
class VelaNetworkManager : public Component, public Singleton<VelaNetworkManager> {
public:
    struct ServerSettings {
        int serverListenPort = 3333;
        /// On the link's server: the number of connected stations.
        int connectionCount = 0;
        /// On: data for all stations are sent once, to a multicast group. Any device in the network can join that.
        bool supportMulticast = false;
    };
    struct ClientSettings {
        int clientListenPort = 3334;
        /// On: the first server that is heard is used; off: the one at `serverIP`.
        bool autoNetworkDiscovery = true;
        std::string serverIP;
        bool isConnected = false;
        /// On: also receives data that the server sends to the group.
        bool supportMulticast = false;
        /// On: data that are not for a certain device are sent to all servers in the network.
        bool forceBroadcast = false;
    };
    VelaNetworkType networkType = VelaNetworkType::Server;
    ServerSettings serverSettings;
    ClientSettings clientSettings;
    std::string multicastAddress = "239.255.255.255";
    /// The stations that may connect to this server; none at first.
    StationGate gate;

    /// Close an open link first.
    void InitAsServer();
    void InitAsClient();
    /// Also prevents a link from opening again after a pause.
    void Close();
    bool Initialised() const { return initialised; }
    /// Whether another device is connected.
    bool IsConnected() const { return clientSettings.isConnected || serverSettings.connectionCount > 0; }
    /// The open end of the link; null in the other role.
    VelaServerComponent* Server() const { return server.Get(); }
    VelaClientComponent* Client() const { return client.Get(); }

    /// Send data. Nothing is sent before the link is open, or from a client without its server. Data that are also for
    /// this device are reported at once, as if they had arrived.
    void SendToAll(std::string_view data, VelaPacketDataType type = VelaPacketDataType::rawByte, bool reliable = false);
    void SendToServer(std::string_view data, VelaPacketDataType type = VelaPacketDataType::rawByte,
                      bool reliable = false);
    void SendToOthers(std::string_view data, VelaPacketDataType type = VelaPacketDataType::rawByte,
                      bool reliable = false);
    void SendToTarget(std::string_view data, const std::string& address,
                      VelaPacketDataType type = VelaPacketDataType::rawByte, bool reliable = false);
    /// Sends a packet that names its receivers.
    void Send(VelaPacket packet, bool reliable);

    /// On a server. The first function disconnects a station. The second finds the port at which a station listens, and
    /// returns false when it is not connected.
    void CloseClientConnection(const std::string& address);
    void CloseAllClientsConnection();
    bool UpdateClientPort(const std::string& address, int port);

    /// Received data, with the sender's address. On the main thread, like all events here.
    Event<const std::string&, const std::string&> onReceivedByteDataEvent, onReceivedStringDataEvent;
    Event<const std::string&, const std::string&> onReceivedNetworkTransform, onReceivedNetworkFunction;
    /// Every received datagram with data, including its header, even when it is only passed on.
    Event<const std::string&, const std::string&> getRawReceivedData;
    /// On a server; get the station's address.
    Event<const std::string&> onClientConnectedEvent, onClientDisconnectedEvent;
    Event<int> onConnectionCountChangedEvent;
    /// On a client; get the server's address.
    Event<const std::string&> onFoundServerEvent, onLostServerEvent;

    /// A description of the link's state, in a few lines.
    std::string Status() const;

    void Awake() override;
    /// The system may have closed the sockets during the pause: the link is opened again a second later.
    void OnPause(bool paused) override;
    void OnFocus(bool focused) override {
        if (RestsInBackground()) OnPause(!focused);
    }
    /// Whether the system stops programs that are not in front, as phones and headsets do. On a desktop the link stays.
    static bool RestsInBackground();

private:
    friend class VelaClientComponent;
    friend class VelaServerComponent;
    void Init(VelaNetworkType type);
    /// Raises the event for data from another device, or from this one.
    void Deliver(const VelaPacket& packet, const std::string& sender);
    /// Called for each received datagram with data. `isForOthers`: the server only passes it on.
    void Receive(const VelaPacket& packet, const std::string& sender, bool isForOthers = false);

    Ref<VelaServerComponent> server;
    Ref<VelaClientComponent> client;
    bool initialised = false, interrupted = false;
    RoutineHandle reopening;
};

} // namespace lumora
