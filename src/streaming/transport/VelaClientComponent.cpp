#include "streaming/transport/VelaClientComponent.h"

#include "engine/base/Clock.h"
#include "engine/base/Workers.h"
#include "engine/net/LocalAddress.h"
#include "foundation/edition/LumoraConfig.h"
#include "streaming/transport/VelaNetworkManager.h"

#include <set>

namespace lumora {

namespace {

/// In seconds. A server forgets a client after three of them, so one lost datagram must not matter.
constexpr double serverSilence = 10, search = 2, serverKeepAlive = 1;

} // namespace

void VelaClientComponent::OnEnable() {
    broadcastAddress = BroadcastAddress(LumoraConfig::localIP);
    discovers = manager.clientSettings.autoNetworkDiscovery;
    broadcasts = manager.clientSettings.forceBroadcast;
    serverIP = discovers ? std::string() : manager.clientSettings.serverIP;
    serverPort = manager.serverSettings.serverListenPort;
    clientPort = manager.clientSettings.clientListenPort;
    found = sentAway = false;
    lastReceived = 0;
    lastSent = -search;
    LinkSocket::Work work{.name = "VelaClient ClientReceiverAsync",
                          .receive = [this](auto& datagram) { return Receive(datagram); },
                          .collect = [this] { return Collect(); }};
    if (manager.clientSettings.supportMulticast) {
        work.group = manager.multicastAddress;
        work.ownAddresses = {LumoraConfig::localIP};
        // The server may be in any network. Through two ways into the same one, everything would come twice.
        std::set<std::string> networks{BroadcastAddress(LumoraConfig::localIP)};
        for (auto& own : OwnAddresses())
            if (networks.insert(BroadcastAddress(own)).second) work.ownAddresses.push_back(own);
    }
    socket = std::make_unique<LinkSocket>(clientPort, std::move(work));
}

void VelaClientComponent::OnDisable() {
    if (!socket) return;
    if (connected) socket->Send({WriteSignal(VelaNetworkSignal::close), serverIP, serverPort});
    socket.reset();
    if (connected) Lose();
    outgoing.clear();
    received.clear();
    channel = {};
}

void VelaClientComponent::SetServer(const std::string& address, int port) {
    if (connected && address != connectedIP) Lose();
    {
        std::lock_guard lock(mutex);
        discovers = false;
        if (address == serverIP && port == serverPort) return;
        serverIP = address;
        serverPort = port;
        broadcastAddress = BroadcastAddress(AddressTowards(address));
        found = false;
        lastSent = -search;
        channel = {};
        outgoing.clear();
        received.clear();
    }
    if (socket) socket->Wake();
}

std::string VelaClientComponent::ServerIP() const {
    std::lock_guard lock(mutex);
    return serverIP;
}

int VelaClientComponent::ServerListenPort() const {
    std::lock_guard lock(mutex);
    return serverPort;
}

double VelaClientComponent::LastReceivedTime() const {
    std::lock_guard lock(mutex);
    return lastReceived;
}

double VelaClientComponent::LastSentTime() const {
    std::lock_guard lock(mutex);
    return lastSent;
}

void VelaClientComponent::AddPacket(VelaPacket packet, bool reliable) {
    {
        std::lock_guard lock(mutex);
        if (outgoing.size() >= LinkSocket::mostWaiting) return;
        std::string address;
        if (broadcasts) {
            // No server passes the packet on, so it is sent to all of them from here.
            bool targeted = packet.sendType == VelaSendType::TargetIP;
            if (!targeted) packet.sendType = VelaSendType::Server;
            address = targeted ? packet.targetIP : broadcastAddress;
        }
        outgoing.push_back({packet.Write(true), reliable, std::move(address)});
    }
    if (socket) socket->Wake();
}

// On the listening thread.

VelaClientComponent::Letters VelaClientComponent::Receive(const UdpSocket::Datagram& datagram) {
    double now = Time::Real();
    Letters answers;
    std::lock_guard lock(mutex);
    if (!HearSignal(datagram, answers)) return answers;
    lastReceived = now;
    const std::string& data = datagram.data;
    if (data.size() == 2) channel.Acknowledge(ReadSyncID(data));
    auto packet = VelaPacket::Read(data);
    if (!packet) return answers;
    if (packet->syncID != 0) {
        answers.push_back({WriteSyncID(packet->syncID), serverIP, serverPort});
        if (!channel.Receive(data, now)) return answers;
    }
    if (received.empty()) PostToMain([] {}); // wakes a resting program
    if (received.size() < LinkSocket::mostWaiting) received.push_back(std::move(*packet));
    return answers;
}

/// Recognises when a server appears or ends. False for datagrams that do not come from the server.
bool VelaClientComponent::HearSignal(const UdpSocket::Datagram& datagram, Letters& answers) {
    const std::string& sender = datagram.address;
    VelaNetworkSignal signal = ReadSignal(datagram.data);
    if (found || !discovers) {
        if (sender != serverIP) return false;
    } else if (signal != VelaNetworkSignal::handshake) {
        return false;
    }
    // A server greets everybody in its network, but answers only those who may connect.
    if (signal == VelaNetworkSignal::handshake && datagram.toAll) {
        if (!found) answers.push_back({WriteSignal(VelaNetworkSignal::handshake), sender, serverPort});
        return false;
    }
    if (signal == VelaNetworkSignal::serverDown) {
        found = false;
    } else if (signal == VelaNetworkSignal::close) {
        sentAway = found;
    } else if (!found) {
        serverIP = sender;
        found = true;
        answers.push_back({WriteSignal(VelaNetworkSignal::handshake), serverIP, serverPort});
    }
    return true;
}

// On the sending thread.

VelaClientComponent::Letters VelaClientComponent::Collect() {
    Letters letters;
    double now = Time::Real();
    std::lock_guard lock(mutex);
    bool searching = !found && discovers;
    auto greet = [&] {
        letters.push_back({WriteSignal(VelaNetworkSignal::handshake),
                           searching || broadcasts ? broadcastAddress : serverIP, serverPort});
        lastSent = now;
    };
    // A server ignores devices that have not greeted it, so other letters do not replace the greeting.
    if (!found && now - lastSent >= search) greet();
    if (!searching) {
        for (std::string& datagram : channel.TakeDue(now, LinkSocket::mostAtOnce))
            letters.push_back({std::move(datagram), serverIP, serverPort});
        for (size_t count = 0; count < LinkSocket::mostAtOnce && !outgoing.empty(); count++) {
            auto& [datagram, reliable, address] = outgoing.front();
            if (reliable) channel.Number(datagram, now);
            letters.push_back({std::move(datagram), address.empty() ? serverIP : std::move(address), serverPort});
            outgoing.pop_front();
        }
    }
    // Other servers in the network get only greetings, and no further letters.
    if (found && !letters.empty() && !broadcasts)
        lastSent = now;
    else if (found && now - lastSent >= serverKeepAlive)
        greet();
    return letters;
}

// On the main thread.

void VelaClientComponent::Update() {
    CheckConnection();
    std::deque<VelaPacket> taken;
    bool leaves = false;
    {
        std::lock_guard lock(mutex);
        // Data that come with the first greeting wait until the connection was reported.
        if (connected) taken.swap(received);
        leaves = sentAway;
    }
    for (const VelaPacket& packet : taken) {
        if (!socket) return; // a listener has closed the link
        manager.Receive(packet, connectedIP);
    }
    if (leaves) manager.Close();
}

void VelaClientComponent::CheckConnection() {
    bool hears = false;
    {
        std::lock_guard lock(mutex);
        hears = found && Time::Real() - lastReceived < serverSilence;
        if (hears) connectedIP = serverIP;
    }
    if (hears == connected) return;
    if (!hears) return Lose();
    connected = manager.clientSettings.isConnected = true;
    manager.onFoundServerEvent(connectedIP);
}

void VelaClientComponent::Lose() {
    connected = manager.clientSettings.isConnected = false;
    {
        std::lock_guard lock(mutex);
        channel = {};
        outgoing.clear();
        received.clear();
    }
    manager.onLostServerEvent(connectedIP);
}

} // namespace lumora
