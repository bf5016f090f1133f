#include "streaming/transport/VelaServerComponent.h"

#include "engine/base/Clock.h"
#include "engine/base/Workers.h"
#include "engine/net/LocalAddress.h"
#include "foundation/edition/LumoraConfig.h"
#include "streaming/transport/VelaNetworkManager.h"

#include <algorithm>

namespace lumora {

namespace {

/// In seconds. A station reports every second or two.
constexpr double clientSilence = 3, clientKeepAlive = 1, announcement = 5;

} // namespace

void VelaServerComponent::OnEnable() {
    ownAddress = LumoraConfig::localIP;
    ownAddresses = OwnAddresses();
    broadcastAddress = BroadcastAddress(ownAddress);
    clientPort = manager.clientSettings.clientListenPort;
    nextBroadcast = 0;
    group = manager.serverSettings.supportMulticast ? manager.multicastAddress : "";
    LinkSocket::Work work{.name = "VelaServer ServerReceiverAsync",
                          .receive = [this](auto& datagram) { return Receive(datagram); },
                          .collect = [this] { return Collect(); },
                          .group = group,
                          .ownAddresses = {ownAddress}};
    socket = std::make_unique<LinkSocket>(manager.serverSettings.serverListenPort, std::move(work));
}

void VelaServerComponent::OnDisable() {
    if (!socket) return;
    auto left = GetConnectedClientsSnapshot();
    for (auto& client : left) socket->Send({WriteSignal(VelaNetworkSignal::serverDown), client.IP, client.port});
    socket.reset();
    clients.clear();
    outgoing.clear();
    news.clear();
    manager.serverSettings.connectionCount = 0;
    for (auto& client : left) manager.onClientDisconnectedEvent(client.IP);
    if (!left.empty()) manager.onConnectionCountChangedEvent(0);
}

std::vector<VelaServerComponent::ConnectedClient> VelaServerComponent::GetConnectedClientsSnapshot() const {
    std::lock_guard lock(mutex);
    return {clients.begin(), clients.end()};
}

int VelaServerComponent::ConnectionCount() const {
    std::lock_guard lock(mutex);
    return int(clients.size());
}

bool VelaServerComponent::TargetClientExists(const std::string& address) const {
    std::lock_guard lock(mutex);
    return std::ranges::find(clients, address, &ConnectedClient::IP) != clients.end();
}

void VelaServerComponent::AddPacket(const VelaPacket& packet, bool reliable) {
    {
        std::lock_guard lock(mutex);
        if (clients.empty() || outgoing.size() >= LinkSocket::mostWaiting) return;
        std::optional<std::string> target;
        if (packet.sendType == VelaSendType::TargetIP) target = packet.targetIP;
        outgoing.push_back({packet.Write(), reliable, std::move(target), {}});
    }
    if (socket) socket->Wake();
}

void VelaServerComponent::CloseClientConnection(const std::string& address) {
    {
        std::lock_guard lock(mutex);
        outgoing.push_back({WriteSignal(VelaNetworkSignal::close), false, address, {}});
    }
    if (socket) socket->Wake();
}

bool VelaServerComponent::UpdateClientPort(const std::string& address, int port) {
    std::lock_guard lock(mutex);
    ConnectedClient* client = Find(address);
    if (client) client->port = port, client->lastSent = 0;
    return client;
}

VelaServerComponent::ConnectedClient* VelaServerComponent::Find(const std::string& address) {
    auto found = std::ranges::find(clients, address, &ConnectedClient::IP);
    return found == clients.end() ? nullptr : &*found;
}

// On the listening thread.

VelaServerComponent::Letters VelaServerComponent::Receive(const UdpSocket::Datagram& datagram) {
    const std::string &data = datagram.data, &sender = datagram.address;
    VelaNetworkSignal signal = ReadSignal(data);
    double now = Time::Real();
    std::lock_guard lock(mutex);
    ConnectedClient* client = Find(sender);
    if (!client) {
        if (signal != VelaNetworkSignal::handshake || !manager.gate.Admits(sender)) return {};
        // Greeted at once, and again with the next load.
        clients.push_back({sender, clientPort, now, 0, {}});
        AddNews({News::Kind::Connected, sender, int(clients.size()), {}});
        return {{WriteSignal(VelaNetworkSignal::handshake), sender, clientPort}};
    }
    if (signal == VelaNetworkSignal::close) {
        Remove(sender);
        return {};
    }
    client->lastSeen = now;
    if (data.size() == 2) client->channel.Acknowledge(ReadSyncID(data));
    auto packet = VelaPacket::Read(data, true);
    if (!packet) return {};
    Letters letters;
    if (packet->syncID != 0) {
        letters.push_back({WriteSyncID(packet->syncID), sender, client->port});
        if (!client->channel.Receive(data, now)) return letters;
    }
    Relay(data, *packet, sender, letters);
    bool isForOthers = IsForOthers(*packet);
    AddNews({News::Kind::Data, sender, 0, std::move(*packet), isForOthers});
    return letters;
}

/// Passes a packet on to its receivers. A packet for a single device is sent without the target's address, and not
/// acknowledged.
void VelaServerComponent::Relay(const std::string& datagram, VelaPacket packet, const std::string& sender,
                                Letters& letters) {
    bool reliable = packet.syncID != 0;
    if (packet.sendType == VelaSendType::All) Address({datagram, reliable, {}, {}}, letters);
    if (packet.sendType == VelaSendType::Others) Address({datagram, reliable, {}, sender}, letters);
    if (!IsForOthers(packet)) return;
    packet.syncID = 0;
    Address({packet.Write(), false, packet.targetIP, {}}, letters);
}

bool VelaServerComponent::IsForOthers(const VelaPacket& packet) {
    if (packet.sendType != VelaSendType::TargetIP || packet.targetIP == ownAddress) return false;
    return Find(packet.targetIP) || std::ranges::find(ownAddresses, packet.targetIP) == ownAddresses.end();
}

void VelaServerComponent::AddNews(News entry) {
    if (news.empty()) PostToMain([] {}); // wakes a resting program
    if (news.size() < LinkSocket::mostWaiting || entry.kind != News::Kind::Data) news.push_back(std::move(entry));
}

void VelaServerComponent::Remove(const std::string& address) {
    if (std::erase_if(clients, [&](const ConnectedClient& client) { return client.IP == address; }))
        AddNews({News::Kind::Disconnected, address, int(clients.size()), {}});
}

// On the sending thread.

VelaServerComponent::Letters VelaServerComponent::Collect() {
    Letters letters;
    double now = Time::Real();
    std::lock_guard lock(mutex);
    if (now >= nextBroadcast) {
        nextBroadcast = now + announcement;
        letters.push_back({WriteSignal(VelaNetworkSignal::handshake), broadcastAddress, clientPort});
    }
    DropClients(now, letters);
    for (ConnectedClient& client : clients)
        for (std::string& datagram : client.channel.TakeDue(now, LinkSocket::mostAtOnce))
            letters.push_back({std::move(datagram), client.IP, client.port});
    for (size_t count = 0; count < LinkSocket::mostAtOnce && !outgoing.empty(); count++) {
        Address(outgoing.front(), letters);
        outgoing.pop_front();
    }
    for (ConnectedClient& client : clients)
        if (now - client.lastSent > clientKeepAlive) {
            client.lastSent = now;
            letters.push_back({WriteSignal(VelaNetworkSignal::handshake), client.IP, client.port});
        }
    return letters;
}

/// Removes silent stations, and sends away those that are no longer admitted.
void VelaServerComponent::DropClients(double now, Letters& letters) {
    std::vector<std::string> gone;
    for (ConnectedClient& client : clients) {
        bool admitted = manager.gate.Admits(client.IP);
        if (!admitted) letters.push_back({WriteSignal(VelaNetworkSignal::close), client.IP, client.port});
        if (!admitted || now - client.lastSeen >= clientSilence) gone.push_back(client.IP);
    }
    for (const std::string& address : gone) Remove(address);
}

void VelaServerComponent::Address(const Outgoing& one, Letters& letters) {
    double now = Time::Real();
    if (!group.empty() && !clients.empty() && !one.reliable && !one.targetIP && one.skipIP.empty())
        return letters.push_back({one.datagram, group, clientPort});
    for (ConnectedClient& client : clients) {
        if (client.IP == one.skipIP || (one.targetIP && client.IP != *one.targetIP)) continue;
        std::string datagram = one.datagram;
        if (one.reliable) client.channel.Number(datagram, now);
        client.lastSent = now;
        letters.push_back({std::move(datagram), client.IP, client.port});
    }
    if (one.targetIP && ReadSignal(one.datagram) == VelaNetworkSignal::close) Remove(*one.targetIP);
}

// On the main thread.

void VelaServerComponent::Update() {
    std::deque<News> taken;
    {
        std::lock_guard lock(mutex);
        taken.swap(news);
    }
    Ref<VelaServerComponent> self = this;
    for (const News& entry : taken) {
        if (!self || !socket) return; // a listener has closed the link
        if (entry.kind == News::Kind::Data) {
            manager.Receive(entry.packet, entry.address, entry.isForOthers);
            continue;
        }
        bool came = entry.kind == News::Kind::Connected;
        manager.serverSettings.connectionCount = entry.count;
        (came ? manager.onClientConnectedEvent : manager.onClientDisconnectedEvent)(entry.address);
        manager.onConnectionCountChangedEvent(entry.count);
    }
}

} // namespace lumora
