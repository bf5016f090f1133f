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

/// The headset's end of the stream link. It keeps the connected stations, passes on what they send each other, and
/// gives the rest to its manager. The manager makes it.
class VelaServerComponent : public Component {
public:
    explicit VelaServerComponent(VelaNetworkManager& manager) : manager(manager) {}

    struct ConnectedClient {
        std::string IP;
        /// Where it listens.
        int port = 0;
        /// When something came from it, and when something went to it.
        double lastSeen = 0, lastSent = 0;
        ReliableChannel channel;
    };
    /// Where stations reach it; 0 while another program has its port.
    int Port() const { return socket ? socket->Port() : 0; }
    /// A copy.
    std::vector<ConnectedClient> GetConnectedClientsSnapshot() const;
    bool TargetClientExists(const std::string& address) const;
    int ConnectionCount() const;

    /// Queues it for all stations, or for its target.
    void AddPacket(const VelaPacket& packet, bool reliable);
    /// Tells the station to go, and forgets it.
    void CloseClientConnection(const std::string& address);
    bool UpdateClientPort(const std::string& address, int port);

    void OnEnable() override;
    void Update() override;
    void OnDisable() override;

private:
    struct Outgoing {
        std::string datagram;
        bool reliable = false;
        /// The one that is to get it; none: all but `skipIP`.
        std::optional<std::string> targetIP;
        std::string skipIP;
    };
    /// What the main thread is to hear of.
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
    void DropSilent(double now);
    void Address(const Outgoing& outgoing, Letters& letters);
    void Remove(const std::string& address);
    ConnectedClient* Find(const std::string& address);
    void AddNews(News entry);

    VelaNetworkManager& manager;
    std::string ownAddress, broadcastAddress;
    /// Under which a station may know this device.
    std::vector<std::string> ownAddresses;
    /// Empty: each station gets its own copy of what is for all.
    std::string group;
    int clientPort = 0;

    mutable std::mutex mutex;
    std::deque<ConnectedClient> clients;
    std::deque<Outgoing> outgoing;
    std::deque<News> news;
    double nextBroadcast = 0;
    /// The last one: its threads end before all else does.
    std::unique_ptr<LinkSocket> socket;
};

} // namespace lumora
