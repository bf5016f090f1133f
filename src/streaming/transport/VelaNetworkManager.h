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

/// What this device is on the stream link. A headset is the server, a guide's station a client.
enum class VelaNetworkType { Server = 0, Client = 1, DataStream = 2 };

/// The stream link as the rest of the program sees it: it starts and ends the link, routes what is sent, and tells of
/// what arrives. Pictures, sounds and messages between a headset and its stations all go through here.
class VelaNetworkManager : public Component, public Singleton<VelaNetworkManager> {
public:
    struct ServerSettings {
        int serverListenPort = 3333;
        /// Of the link's server: how many stations are connected.
        int connectionCount = 0;
        /// What all stations get leaves once, for the group: anybody in the network can take it there.
        bool supportMulticast = false;
    };
    struct ClientSettings {
        int clientListenPort = 3334;
        /// Takes the first server that it hears as its own; off: the one at `serverIP`.
        bool autoNetworkDiscovery = true;
        std::string serverIP;
        bool isConnected = false;
        /// Also hears what its server sends to the group.
        bool supportMulticast = false;
        /// What is not for one device goes to all servers in the network.
        bool forceBroadcast = false;
    };
    VelaNetworkType networkType = VelaNetworkType::Server;
    ServerSettings serverSettings;
    ClientSettings clientSettings;
    std::string multicastAddress = "239.255.255.255";
    /// Who may connect to this server; at first nobody.
    StationGate gate;

    /// An open link is closed first.
    void InitAsServer();
    void InitAsClient();
    /// One that is about to open again after a pause stays closed too.
    void Close();
    bool Initialised() const { return initialised; }
    /// Somebody is at another end.
    bool IsConnected() const { return clientSettings.isConnected || serverSettings.connectionCount > 0; }
    /// The end that is open; null in the other role.
    VelaServerComponent* Server() const { return server.Get(); }
    VelaClientComponent* Client() const { return client.Get(); }

    /// Sends a datagram. Nothing leaves before the link is open, or from a client without its server. What is meant for
    /// this end too, or alone, is told at once as if it had arrived.
    void SendToAll(std::string_view data, VelaPacketDataType type = VelaPacketDataType::rawByte, bool reliable = false);
    void SendToServer(std::string_view data, VelaPacketDataType type = VelaPacketDataType::rawByte,
                      bool reliable = false);
    void SendToOthers(std::string_view data, VelaPacketDataType type = VelaPacketDataType::rawByte,
                      bool reliable = false);
    void SendToTarget(std::string_view data, const std::string& address,
                      VelaPacketDataType type = VelaPacketDataType::rawByte, bool reliable = false);
    /// The same for a packet that names those who are to get it.
    void Send(VelaPacket packet, bool reliable);

    /// On a server: sends stations away; tells where a station listens, false when it is not connected.
    void CloseClientConnection(const std::string& address);
    void CloseAllClientsConnection();
    bool UpdateClientPort(const std::string& address, int port);

    /// What has arrived, with its sender's address. On the main thread, like all events here.
    Event<const std::string&, const std::string&> onReceivedByteDataEvent, onReceivedStringDataEvent;
    Event<const std::string&, const std::string&> onReceivedNetworkTransform, onReceivedNetworkFunction;
    /// Each datagram with data, also one that is only passed on, with its header.
    Event<const std::string&, const std::string&> getRawReceivedData;
    /// On a server, with the station's address.
    Event<const std::string&> onClientConnectedEvent, onClientDisconnectedEvent;
    Event<int> onConnectionCountChangedEvent;
    /// On a client, with the server's address.
    Event<const std::string&> onFoundServerEvent, onLostServerEvent;

    /// How the link stands, in a few lines.
    std::string Status() const;

    void Awake() override;
    /// A system may have taken the sockets away meanwhile: the link is opened anew a second later.
    void OnPause(bool paused) override;
    void OnFocus(bool focused) override { OnPause(!focused); }

private:
    friend class VelaClientComponent;
    friend class VelaServerComponent;
    void Init(VelaNetworkType type);
    /// Raises the event for what has come from another end, or from this one.
    void Deliver(const VelaPacket& packet, const std::string& sender);
    /// The same for each datagram with data that arrives; `isForOthers`: a server only passes it on.
    void Receive(const VelaPacket& packet, const std::string& sender, bool isForOthers = false);

    Ref<VelaServerComponent> server;
    Ref<VelaClientComponent> client;
    bool initialised = false, interrupted = false;
    RoutineHandle reopening;
};

} // namespace lumora
