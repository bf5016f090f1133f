#pragma once

#include "engine/scene/Component.h"
#include "streaming/transport/LinkSocket.h"
#include "streaming/transport/ReliableChannel.h"
#include "streaming/transport/VelaPacket.h"

#include <deque>
#include <memory>
#include <mutex>
#include <string>

namespace lumora {

class VelaNetworkManager;

/// A station's end of the stream link. It searches for its server, keeps the connection alive, and gives received data
/// to its manager. Data from other senders are dropped. Made by the manager.
class VelaClientComponent : public Component {
public:
    explicit VelaClientComponent(VelaNetworkManager& manager) : manager(manager) {}

    /// From now on uses only this server.
    void SetServer(const std::string& address, int port);
    std::string ServerIP() const;
    int ServerListenPort() const;
    /// The port at which this end really listens, even if the settings have changed.
    int ClientListenPort() const { return clientPort; }

    /// Whether the server has been heard of within the last ten seconds.
    bool IsConnected() const { return connected; }
    /// In seconds of Time::Real; 0 before anything came.
    double LastReceivedTime() const;
    double LastSentTime() const;

    /// Queues the packet for the server, which passes it on. It is sent even when the server has not answered yet.
    void AddPacket(VelaPacket packet, bool reliable);

    void OnEnable() override;
    void Update() override;
    void OnDisable() override;

private:
    struct Outgoing {
        std::string datagram;
        bool reliable = false;
        /// Empty: the server's.
        std::string address;
    };
    using Letters = std::vector<LinkSocket::Letter>;
    Letters Receive(const UdpSocket::Datagram& datagram);
    bool HearSignal(const UdpSocket::Datagram& datagram, Letters& answers);
    Letters Collect();
    void CheckConnection();
    void Lose();

    VelaNetworkManager& manager;
    std::string broadcastAddress;
    int clientPort = 0;
    bool discovers = false, connected = false, broadcasts = false;
    /// The server that was reported last.
    std::string connectedIP;

    mutable std::mutex mutex;
    std::string serverIP;
    int serverPort = 0;
    /// The server has answered, and has not said that it ends.
    bool found = false;
    /// The server has sent this station away.
    bool sentAway = false;
    double lastReceived = 0, lastSent = 0;
    ReliableChannel channel;
    std::deque<Outgoing> outgoing;
    std::deque<VelaPacket> received;
    /// Declared last: its threads must end before all other fields are destroyed.
    std::unique_ptr<LinkSocket> socket;
};

} // namespace lumora
