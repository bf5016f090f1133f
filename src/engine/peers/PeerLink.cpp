#include "engine/peers/PeerLink.h"

#include "engine/base/Log.h"

#include <arpa/inet.h>
#include <enet/enet.h>

#include <algorithm>
#include <ctime>
#include <map>

namespace lumora {

namespace {

constexpr size_t tracks = 3;

/// Milliseconds without an answer after which a peer counts as lost, at the earliest and at the latest.
constexpr uint32_t earliestLoss = 5000, latestLoss = 12000;

bool EnetRuns() {
    static const bool runs = enet_initialize() == 0;
    return runs;
}

/// ENet goes by the machine's clock. When that is set during a session, everybody would seem to be gone, or what was
/// lost would not be sent again. So before it works, ENet is told the time since the machine's start.
void TellTime() {
    timespec now{};
    clock_gettime(CLOCK_BOOTTIME, &now);
    enet_time_set(uint32_t(now.tv_sec * 1000 + now.tv_nsec / 1'000'000));
}

uint32_t FlagsOf(Delivery delivery) {
    if (delivery == Delivery::Newest) return 0;
    return delivery == Delivery::Reliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNSEQUENCED;
}

/// Whether ENet waits for ever to confirm the end of a connection, as after a forged goodbye that it can't answer.
bool IsStuck(const ENetPeer& peer) {
    return peer.state == ENET_PEER_STATE_ACKNOWLEDGING_DISCONNECT && enet_list_empty(&peer.acknowledgements);
}

} // namespace

struct PeerLink::State {
    ~State() {
        if (host) enet_host_destroy(host);
    }
    bool Create(const ENetAddress* address, size_t peerCount, std::string* error) {
        if (EnetRuns()) host = enet_host_create(address, peerCount, tracks, 0, 0);
        if (!host) {
            if (error) *error = std::generic_category().message(errno);
            return false;
        }
        host->maximumPacketSize = largestPacket;
        host->maximumWaitingData = largestPacket * 8;
        host->duplicatePeers = mostStrangersOfAddress;
        return true;
    }
    int Add(ENetPeer* peer) {
        enet_peer_timeout(peer, 0, earliestLoss, latestLoss);
        peers[++lastPeer] = peer;
        peer->data = reinterpret_cast<void*>(intptr_t(lastPeer));
        return lastPeer;
    }
    ENetPeer* Find(int number) const {
        auto found = peers.find(number);
        return found == peers.end() ? nullptr : found->second;
    }

    ENetHost* host = nullptr;
    std::map<int, ENetPeer*> peers;
    int lastPeer = 0;
    uint64_t sent = 0;
};

PeerLink::PeerLink() : state(std::make_unique<State>()) {}
PeerLink::~PeerLink() { Close(); }

bool PeerLink::Listen(int port, std::string* error) {
    Close();
    ENetAddress address{ENET_HOST_ANY, uint16_t(port)};
    return state->Create(&address, mostPeers, error);
}

bool PeerLink::Connect(const std::string& address, int port, std::string* error) {
    Close();
    ENetAddress server{0, uint16_t(port)};
    if (enet_address_set_host_ip(&server, address.c_str()) != 0) {
        if (error) *error = "not an IPv4 address: " + address;
        return false;
    }
    if (!state->Create(nullptr, 1, error)) return false;
    ENetPeer* peer = enet_host_connect(state->host, &server, tracks, 0);
    if (peer) state->Add(peer);
    return peer != nullptr;
}

void PeerLink::Close() {
    if (state->host) {
        for (auto& [number, peer] : state->peers) enet_peer_disconnect_now(peer, 0);
        enet_host_flush(state->host);
    }
    state = std::make_unique<State>();
}

bool PeerLink::IsOpen() const { return state->host != nullptr; }

int PeerLink::Port() const {
    ENetAddress address{};
    return state->host && enet_socket_get_address(state->host->socket, &address) == 0 ? address.port : 0;
}

std::optional<PeerLink::Event> PeerLink::Next() {
    ENetEvent event;
    TellTime();
    while (state->host && enet_host_service(state->host, &event, 0) > 0) {
        int number = int(reinterpret_cast<intptr_t>(event.peer->data));
        switch (event.type) {
        case ENET_EVENT_TYPE_CONNECT:
            // When answers take longer than before, ENet would drop ever more of what may be lost, up to all of it.
            event.peer->packetThrottleDeceleration = 0;
            if (!number) number = state->Add(event.peer);
            return Event{Event::Kind::Connected, number};
        case ENET_EVENT_TYPE_DISCONNECT:
            event.peer->data = nullptr;
            if (!state->peers.erase(number)) continue;
            return Event{Event::Kind::Lost, number};
        case ENET_EVENT_TYPE_RECEIVE: {
            std::string packet(reinterpret_cast<const char*>(event.packet->data), event.packet->dataLength);
            enet_packet_destroy(event.packet);
            if (event.channelID >= tracks) continue;
            return Event{Event::Kind::Packet, number, std::move(packet), Delivery(event.channelID)};
        }
        default: continue;
        }
    }
    auto stuck = std::ranges::find_if(state->peers, [](auto& known) { return IsStuck(*known.second); });
    if (stuck == state->peers.end()) return {};
    int number = stuck->first;
    Forget(number);
    return Event{Event::Kind::Lost, number};
}

void PeerLink::Send(std::span<const int> peers, std::string_view packet, Delivery delivery) {
    if (packet.size() > largestPacket)
        return Log::Error("[PeerLink Send] A packet of {} bytes is too large", packet.size());
    ENetPacket* shared = enet_packet_create(packet.data(), packet.size(), FlagsOf(delivery));
    for (int number : peers)
        if (ENetPeer* peer = state->Find(number)) enet_peer_send(peer, uint8_t(delivery), shared);
    if (shared->referenceCount == 0) enet_packet_destroy(shared);
}

void PeerLink::Flush() {
    TellTime();
    if (state->host) enet_host_flush(state->host);
}

void PeerLink::LetIn(std::span<const int> known) {
    if (!state->host) return;
    // ENet has one limit for all addresses, and counts everybody.
    std::map<uint32_t, int> ofAddress;
    int most = 0;
    for (int number : known)
        if (ENetPeer* peer = state->Find(number)) most = std::max(most, ++ofAddress[peer->address.host]);
    state->host->duplicatePeers = size_t(mostStrangersOfAddress + most);
}

void PeerLink::Disconnect(int peer) {
    if (ENetPeer* found = state->Find(peer)) enet_peer_disconnect_later(found, 0);
}

void PeerLink::Forget(int peer) {
    ENetPeer* found = state->Find(peer);
    if (!found) return;
    enet_peer_disconnect_now(found, 0);
    found->data = nullptr;
    state->peers.erase(peer);
}

std::string PeerLink::AddressOf(int peer) const {
    ENetPeer* found = state->Find(peer);
    char text[INET_ADDRSTRLEN] = "";
    if (found) enet_address_get_host_ip(&found->address, text, sizeof text);
    return text;
}

double PeerLink::SilenceOf(int peer) const {
    ENetPeer* found = state->Find(peer);
    return found ? (enet_time_get() - found->lastReceiveTime) / 1000.0 : 0;
}

uint64_t PeerLink::BytesSent() const {
    if (state->host) state->sent += std::exchange(state->host->totalSentData, 0);
    return state->sent;
}

} // namespace lumora
