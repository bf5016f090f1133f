#include "engine/peers/NetworkComponent.h"

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/peers/NetworkManager.h"

namespace lumora {

NetworkComponent* detail::FindLinked(const NetworkComponent& from, uint32_t id) {
    return from.Manager() ? from.Manager()->Find(id) : nullptr;
}

// Values.

ReplicatedValue::ReplicatedValue(NetworkComponent* owner) : owner(owner), bit(1ull << owner->values.size()) {
    owner->values.push_back(this);
}

bool ReplicatedValue::Changed() {
    if (!owner->IsServer()) return false;
    if (!owner->changedBits) owner->manager->Changed(*owner);
    owner->changedBits |= bit;
    return true;
}

void NetworkComponent::WriteState(ByteWriter& writer) const {
    for (auto* value : values) value->Write(writer);
}

bool NetworkComponent::ReadState(ByteReader& reader) { return ReadValues(reader, ~0ull); }

void NetworkComponent::WriteChanges(ByteWriter& writer) {
    writer.Unsigned(changedBits);
    for (auto* value : values)
        if (changedBits & value->bit) value->Write(writer);
    changedBits = 0;
}

bool NetworkComponent::ReadChanges(ByteReader& reader) {
    uint64_t bits = reader.Unsigned();
    return ReadValues(reader, bits);
}

/// Newer versions have more values, behind all others. Those that only the server has are skipped, and those that it
/// lacks stay as they are.
bool NetworkComponent::ReadValues(ByteReader& reader, uint64_t bits) {
    std::vector<ReplicatedValue*> read;
    for (auto* value : values) {
        if (bits & value->bit && !reader.AtEnd()) read.emplace_back(value)->Read(reader);
        bits &= ~value->bit;
    }
    if (reader.Failed() || (!bits && !reader.AtEnd())) return false;
    for (auto* value : read) value->Take();
    return true;
}

// Commands.

RemoteCommand::RemoteCommand(NetworkComponent* owner, std::string_view name, From from)
    : owner(owner), name(name), hash(TextHash(name)), from(from) {
    owner->commands.push_back(this);
}

bool RemoteCommand::RunsHere() const { return owner->IsServer(); }

void RemoteCommand::RunAsHost(const std::function<void()>& call) const {
    NetworkManager& manager = *owner->Manager();
    Connection* before = std::exchange(manager.sender, manager.connections.at(0).get());
    call();
    manager.sender = before;
}

void RemoteCommand::Send(std::string_view arguments) const {
    NetworkManager* manager = owner->Manager();
    if (!manager || !manager->ClientActive()) return;
    ByteWriter writer;
    writer.Write(NetworkManager::Packet::Command);
    writer.Unsigned(owner->Id());
    writer.U32(hash);
    writer.Raw(arguments);
    manager->link.Send(1, writer.Bytes());
}

NetworkComponent* RemoteCommand::Find(uint32_t id) const { return detail::FindLinked(*owner, id); }

uint32_t RemoteCommand::IdOf(const NetworkComponent* component) { return component ? component->Id() : 0; }

bool NetworkComponent::IsServer() const { return manager && manager->ServerActive(); }

Connection& NetworkComponent::Sender() const { return manager->Sender(); }

// Poses.

std::string NetworkComponent::WritePoses() const {
    ByteWriter writer;
    for (auto& pose : poses) pose.Write(writer);
    return writer.Take();
}

void NetworkComponent::ReadPoses(std::string_view data) {
    ByteReader reader(data);
    for (auto& pose : poses) pose.Read(reader);
}

} // namespace lumora
