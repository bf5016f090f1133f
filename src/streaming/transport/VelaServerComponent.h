#pragma once

#include "engine/scene/Component.h"
#include "streaming/transport/LinkSocket.h"
#include "streaming/transport/ReliableChannel.h"
#include "streaming/transport/VelaPacket.h"

#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

namespace lumora {

class VelaNetworkManager;

/// The headset's end of the stream link. It lists the connected stations, passes on their data to each other, and gives
/// the rest to its manager. Made by the manager.
class VelaServerComponent : public Component {
public:
    explicit VelaServerComponent(VelaNetworkManager& manager) : manager(manager) {}

    struct ConnectedClient {
        std::string IP;
        /// The port at which the station listens.
        int port = 0;
        /// The times when data last came from the station, and were last sent to it.
        double lastSeen = 0, lastSent = 0;
        ReliableChannel channel;
    };
    /// The port for stations; 0 while another program uses it.
    int Port() const { return socket ? socket->Port() : 0; }
    /// Returns a copy of the list.
    std::vector<ConnectedClient> GetConnectedClientsSnapshot() const;
    bool TargetClientExists(const std::string& address) const;
    int ConnectionCount() const;

    /// Queues the packet for all stations, or for its target.
    void AddPacket(const VelaPacket& packet, bool reliable);
    /// Tells the station that it is disconnected, and removes it.
    void CloseClientConnection(const std::string& address);
    bool UpdateClientPort(const std::string& address, int port);

    void OnEnable() override;
    void Update() override;
    void OnDisable() override;

private:
    struct Outgoing {
        std::string datagram;
        bool reliable = false;
        /// The station that gets the packet; none: all except `skipIP`.
        std::optional<std::string> targetIP;
        std::string skipIP;
    };
    /// Events for the main thread.
    struct News {
        enum class Kind { Connected, Disconnected, Data } kind;
        std::string address;
        int count = 0;
        VelaPacket packet;
        bool isForOthers = false;
    };
    using Letters = std::vector<LinkSocket::Letter>;
    Letters Receive(const UdpSocket::Datagram& datagram);
    void Relay(const std::string& datagram, VelaPacket packet, const std::string& sender, Letters& letters);
    bool IsForOthers(const VelaPacket& packet);
    Letters Collect();
    void DropClients(double now, Letters& letters);
    void Address(const Outgoing& outgoing, Letters& letters);
    void Remove(const std::string& address);
    ConnectedClient* Find(const std::string& address);
    void AddNews(News entry);

    VelaNetworkManager& manager;
    std::string ownAddress, broadcastAddress;
    /// The addresses under which a station may know this device.
    std::vector<std::string> ownAddresses;
    /// Empty: data for all are sent to each station separately.
    std::string group;
    int clientPort = 0;

    mutable std::mutex mutex;
    std::deque<ConnectedClient> clients;
    std::deque<Outgoing> outgoing;
    std::deque<News> news;
    double nextBroadcast = 0;
    /// Declared last: its threads must end before all other fields are destroyed.
    std::unique_ptr<LinkSocket> socket;
};

} // namespace lumora
