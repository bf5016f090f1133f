#include "engine/peers/NetworkManager.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/scene/Pace.h"
#include "engine/scene/World.h"

#include <cmath>

namespace lumora {

namespace {

/// Components that stand in the scene have lower numbers.
constexpr uint32_t firstSpawnedId = 100;
/// Any device can pretend to be a station, and fill a client's memory with users.
constexpr size_t mostObjects = firstSpawnedId + PeerLink::mostPeers;
/// A flood of packets may take no more than this of a frame.
constexpr int mostPacketsInFrame = 4000;
/// The server keeps what a device tells about itself, and all of it must fit into one packet for devices that join
/// later.
constexpr size_t longestOwnWords = 8 * 1024;
/// The most bytes for the poses of one component, and for a packet of poses that travels in one piece.
constexpr size_t largestPoses = 255, poseRoom = 1200;
/// A packet may get lost. The last pose is repeated, because nothing later would tell where the user stopped, and all
/// poses are sent again each second: a network that has just come back loses many packets in a row.
constexpr int lastPosesRepeated = 4;

ByteWriter Begin(NetworkManager::Packet kind, uint32_t id) {
    ByteWriter writer;
    writer.Write(kind);
    writer.Unsigned(id);
    return writer;
}

} // namespace

void NetworkManager::Awake() {
    World& world = World::Get();
    receiving = world.At(Stage::Posted, [this] { Receive(); });
    starting = world.At(Stage::Start, [this] { StartClients(); });
    sending = world.At(Stage::Layout, [this] { Send(); });
}

void NetworkManager::OnDestroy() {
    StopClient();
    StopHost();
    for (auto* step : {&receiving, &starting, &sending}) step->End();
}

void NetworkManager::AddSceneObject(uint32_t id, NetworkComponent& component) {
    if (component.Enabled()) component.SetEnabled(false);
    sceneObjects[id] = component;
}

void NetworkManager::AddKind(uint8_t kind, std::function<NetworkComponent&()> make) { kinds[kind] = std::move(make); }

// Beginning and ending.

bool NetworkManager::StartHost(int port, std::string* error) {
    if (!link.Listen(port, error)) return false;
    server = client = true;
    lastId = firstSpawnedId;
    auto host = std::make_unique<Connection>();
    host->address = "localhost";
    connections[0] = std::move(host);
    for (auto& [id, component] : sceneObjects)
        if (component) Add(*component, id, nullptr, false);
    OnStartServer();
    OnClientAuthenticate();
    return true;
}

void NetworkManager::StopHost() {
    if (!server) return;
    StopClient();
    link.Close();
    OnStopServer();
    server = false;
    connections.clear();
}

bool NetworkManager::StartClient(const std::string& address, int port, std::string* error) {
    if (!link.Connect(address, port, error)) return false;
    client = true;
    return true;
}

void NetworkManager::StopClient() {
    if (!client) return;
    RemoveAll();
    client = accepted = false;
    if (!server) link.Close();
    OnStopClient();
}

// What there is.

NetworkComponent* NetworkManager::Find(uint32_t id) const {
    auto found = objects.find(id);
    return found == objects.end() ? nullptr : found->second.Get();
}

void NetworkManager::Add(NetworkComponent& component, uint32_t id, Connection* owner, bool own) {
    component.id = id;
    component.manager = this;
    component.connection = owner;
    component.own = own;
    objects[id] = component;
    if (server) component.OnStartServer();
    component.changedBits = 0;
    component.SetEnabled(true);
    arrived.emplace_back(component);
}

/// Called after everything that came in this frame has started.
void NetworkManager::StartClients() {
    if (!accepted) return;
    for (auto& component : std::exchange(arrived, {}))
        if (component && component->id && !std::exchange(component->clientStarted, true))
            Guarded("NetworkComponent.OnStartClient", [&] { component->OnStartClient(); });
}

NetworkComponent& NetworkManager::Spawn(uint8_t kind, Connection* owner) {
    NetworkComponent& component = kinds.at(kind)();
    component.kind = kind;
    if (owner) owner->user = component;
    Add(component, lastId++, owner, owner && owner->IsHost());
    SendChanges();
    for (auto& [id, connection] : connections)
        if (id && connection->authenticated) link.Send(id, ArrivalOf(component, *connection));
    return component;
}

void NetworkManager::Remove(NetworkComponent& component) {
    uint32_t id = component.id;
    if (std::exchange(component.clientStarted, false))
        Guarded("NetworkComponent.OnStopClient", [&] { component.OnStopClient(); });
    objects.erase(id);
    if (sceneObjects.contains(id)) component.SetEnabled(false);
    component.id = 0;
    component.own = false;
    component.manager = nullptr;
    component.connection = nullptr;
    if (!sceneObjects.contains(id)) component.GetObject().Destroy();
}

/// Users go first, while the scene's components, which they use, still stand.
void NetworkManager::RemoveAll() {
    while (!objects.empty()) {
        auto last = std::prev(objects.end());
        if (auto component = last->second)
            Remove(*component);
        else
            objects.erase(last);
    }
    arrived.clear();
    changed.clear();
}

std::string NetworkManager::ArrivalOf(const NetworkComponent& component, const Connection& to) const {
    ByteWriter writer = Begin(Packet::Arrival, component.id);
    writer.U8(component.kind);
    writer.Write(component.connection == &to);
    component.WriteState(writer);
    return writer.Take();
}

// On the server.

void NetworkManager::Accept(Connection& connection) {
    if (std::exchange(connection.authenticated, true) || connection.IsHost()) return;
    link.LetIn(JoinedPeers());
    SendChanges();
    for (auto& [id, component] : objects) {
        if (!component) continue;
        link.Send(connection.id, ArrivalOf(*component, connection));
        component->posesToRepeat = lastPosesRepeated; // also for users who hold still
    }
}

void NetworkManager::Disconnect(Connection& connection) {
    if (!connection.IsHost()) link.Disconnect(connection.id);
}

void NetworkManager::Drop(int id) {
    link.Forget(id);
    Leave(id);
}

void NetworkManager::Leave(int id) {
    auto found = connections.find(id);
    if (found == connections.end()) return;
    Connection& leaving = *found->second;
    OnServerDisconnect(leaving);
    SendChanges();
    leaving.authenticated = false;
    for (auto& [number, component] : std::map(objects)) {
        if (!component || component->connection != &leaving) continue;
        link.Send(JoinedPeers(), Begin(Packet::Departure, number).Bytes());
        Remove(*component);
    }
    connections.erase(id);
    link.LetIn(JoinedPeers());
}

void NetworkManager::CloseThoseWhoNeverAsk() {
    for (auto& [id, connection] : connections)
        if (id && !connection->authenticated && Time::Real() - connection->since > joinLimit) {
            Log::Info("[NetworkManager] {} never asked to join", connection->address);
            connection->since = Time::Real();
            link.Disconnect(id);
        }
}

std::vector<int> NetworkManager::JoinedPeers() const {
    std::vector<int> joined;
    for (auto& [id, connection] : connections)
        if (id && connection->authenticated) joined.push_back(id);
    return joined;
}

void NetworkManager::HandleOnServer(const PeerLink::Event& event) {
    if (event.kind == PeerLink::Event::Kind::Lost) return Leave(event.peer);
    if (event.kind == PeerLink::Event::Kind::Connected) {
        auto fresh = std::make_unique<Connection>();
        fresh->id = event.peer;
        fresh->address = link.AddressOf(event.peer);
        fresh->since = Time::Real();
        connections[event.peer] = std::move(fresh);
        return;
    }
    auto from = connections.find(event.peer);
    if (from == connections.end()) return;
    ByteReader reader(event.packet);
    ReadFromClient(*from->second, reader);
}

void NetworkManager::ReadFromClient(Connection& from, ByteReader& reader) {
    Connection* before = std::exchange(sender, &from);
    bool understood = false;
    auto kind = Packet(reader.Signed());
    if (kind == Packet::Record)
        understood = ReadRecord(onServer, &from, from.authenticated, reader);
    else if (!from.authenticated)
        understood = true; // a device that has not joined yet may send too early: ignore it
    else if (kind == Packet::Command)
        understood = ReadCommand(from, reader);
    else if (kind == Packet::Poses && from.user) {
        std::string_view data = reader.Raw(reader.Left());
        if ((understood = data.size() <= largestPoses)) {
            from.user->poseData = data;
            from.user->ReadPoses(data);
        }
    }
    if (!understood) Log::Warning("[NetworkManager] A packet of {} makes no sense", from.address);
    sender = before;
}

bool NetworkManager::ReadCommand(Connection& from, ByteReader& reader) {
    NetworkComponent* component = Find(uint32_t(reader.Unsigned()));
    uint32_t hash = reader.U32();
    if (reader.Left() > longestOwnWords) return false;
    if (!component) return !reader.Failed(); // the component may just have been taken away
    auto command = std::ranges::find(component->commands, hash, &RemoteCommand::hash);
    if (command == component->commands.end()) return false;
    if ((*command)->from == From::Owner && component->connection != &from) {
        Log::Warning("[NetworkManager] {} of {} is not for {}", (*command)->name, component->GetObject().Name(),
                     from.address);
        return true;
    }
    bool understood = false;
    Guarded((*command)->name, [&] { understood = (*command)->Run(reader); });
    return understood;
}

// On a client.

void NetworkManager::ClientAccept() {
    if (std::exchange(accepted, true)) return;
    OnClientConnect();
}

void NetworkManager::HandleOnClient(const PeerLink::Event& event) {
    if (event.kind == PeerLink::Event::Kind::Connected) return OnClientAuthenticate();
    if (event.kind == PeerLink::Event::Kind::Lost) {
        OnClientDisconnect();
        return StopClient();
    }
    ByteReader reader(event.packet);
    ReadFromServer(reader);
}

void NetworkManager::ReadFromServer(ByteReader& reader) {
    bool understood = true;
    auto kind = Packet(reader.Signed());
    if (kind == Packet::Record)
        understood = ReadRecord(onClient, nullptr, accepted, reader);
    else if (!accepted)
        return;
    else if (kind == Packet::Arrival)
        understood = ReadArrival(reader);
    else if (kind == Packet::Poses)
        understood = ReadPoses(reader);
    else if (kind == Packet::Command) {
        NetworkComponent* component = Find(uint32_t(reader.Unsigned()));
        auto hash = reader.U32();
        if (component)
            for (auto* command : component->commands)
                if (command->hash == hash) return Log::Error("Command {} called on client.", command->name);
        understood = false;
    } else if (NetworkComponent* component = Find(uint32_t(reader.Unsigned()))) {
        if (kind == Packet::Changes)
            understood = component->ReadChanges(reader);
        else if ((understood = kind == Packet::Departure))
            Remove(*component);
    }
    if (!understood) Log::Warning("[NetworkManager] A packet of the server makes no sense");
}

bool NetworkManager::ReadArrival(ByteReader& reader) {
    auto id = uint32_t(reader.Unsigned());
    uint8_t kind = reader.U8();
    bool own = reader.Read<bool>();
    if (reader.Failed() || Find(id) || objects.size() >= mostObjects) return false;
    if (auto standing = sceneObjects.find(id); standing != sceneObjects.end()) {
        if (!standing->second) return true;
        Add(*standing->second, id, nullptr, false);
        return standing->second->ReadState(reader);
    }
    if (!kinds.contains(kind)) return false;
    NetworkComponent& component = kinds.at(kind)();
    Add(component, id, nullptr, own);
    if (component.ReadState(reader)) return true;
    Remove(component);
    return false;
}

// Records.

bool NetworkManager::ReadRecord(const Receivers& receivers, Connection* from, bool joined, ByteReader& reader) {
    auto receiver = receivers.find(reader.U32());
    if (receiver == receivers.end()) return false;
    if (!joined && !receiver->second.beforeJoin) return true;
    if (from && !joined && reader.Left() > longestOwnWords) return false;
    auto read = receiver->second.read; // the handler may replace itself while it runs
    bool understood = false;
    Guarded("NetworkManager.Receive", [&] { understood = read(from, reader); });
    return understood;
}

void NetworkManager::SendRecordToServer(const std::string& packet, Delivery delivery) {
    if (!client) return;
    if (!server) return link.Send(1, packet, delivery);
    ByteReader reader(packet);
    ReadFromClient(*connections.at(0), reader);
}

void NetworkManager::SendRecord(const Connection* to, const std::string& packet, Delivery delivery) {
    if (!server) return;
    SendChanges(); // values that were set before the record must arrive before it
    if (!to)
        link.Send(JoinedPeers(), packet, delivery);
    else if (!to->IsHost())
        link.Send(to->id, packet, delivery);
    if (!client || (to && !to->IsHost())) return;
    ByteReader reader(packet);
    ReadFromServer(reader);
}

// Steps of each frame.

void NetworkManager::Receive() {
    constexpr double longestDelay = 0.05;
    if (link.IsOpen()) Pace::Expect(longestDelay);
    for (int i = 0; i < mostPacketsInFrame; i++) {
        auto event = link.Next();
        if (!event) break;
        server ? HandleOnServer(*event) : HandleOnClient(*event);
    }
    if (server) CloseThoseWhoNeverAsk();
    double now = Time::Real();
    for (auto& [id, component] : objects)
        if (component && !component->own)
            for (auto& pose : component->poses) pose.Follow(now);
}

void NetworkManager::SendChanges() {
    if (!server || changed.empty()) return;
    std::vector<int> joined = JoinedPeers();
    for (auto& component : std::exchange(changed, {})) {
        if (!component || !component->id || !component->changedBits) continue;
        ByteWriter writer = Begin(Packet::Changes, component->id);
        component->WriteChanges(writer);
        link.Send(joined, writer.Bytes());
    }
}

/// A client sends its own poses. The server hands on those of all users, many in a packet.
void NetworkManager::SendPoses() {
    double now = Time::Real();
    if (now - lastPoses < SharedPose::interval) return;
    bool sendsAll = std::floor(now) != std::floor(std::exchange(lastPoses, now));
    ByteWriter packet;
    packet.Write(Packet::Poses);
    std::vector<int> joined = JoinedPeers();
    for (auto& [id, component] : objects) {
        if (!component || component->poses.empty() || (!server && !component->own)) continue;
        bool ours = component->own || !component->connection;
        if (ours) component->poseData = component->WritePoses();
        if (std::exchange(component->sentPoses, component->poseData) != component->poseData)
            component->posesToRepeat = lastPosesRepeated;
        else if (component->posesToRepeat > 0)
            component->posesToRepeat--;
        else if (!sendsAll)
            continue;
        if (!server) {
            packet.Raw(component->poseData);
            link.Send(1, packet.Bytes(), Delivery::Newest);
            return;
        }
        if (packet.Bytes().size() + component->poseData.size() + 6 > poseRoom) {
            link.Send(joined, packet.Take(), Delivery::Newest);
            packet = {};
            packet.Write(Packet::Poses);
        }
        packet.Unsigned(id);
        packet.U8(uint8_t(component->poseData.size()));
        packet.Raw(component->poseData);
    }
    if (server && packet.Bytes().size() > 1) link.Send(joined, packet.Bytes(), Delivery::Newest);
}

bool NetworkManager::ReadPoses(ByteReader& reader) {
    while (reader.Left() && !reader.Failed()) {
        auto id = uint32_t(reader.Unsigned());
        uint8_t size = reader.U8();
        std::string_view data = reader.Raw(size);
        if (NetworkComponent* component = Find(id); component && !component->own && !reader.Failed())
            component->ReadPoses(data);
    }
    return !reader.Failed();
}

void NetworkManager::Send() {
    if (!client) return;
    SendChanges();
    if (accepted) SendPoses();
    link.Flush();
}

} // namespace lumora
