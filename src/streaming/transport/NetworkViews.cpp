#include "streaming/transport/NetworkViews.h"

#include "engine/base/ByteReader.h"
#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/Object.h"
#include "foundation/storage/VelaLogging.h"
#include "streaming/transport/VelaNetworkTransformView.h"

#include <cmath>

namespace lumora {

namespace {

constexpr uint16_t labelTransformView = 101;
/// A packet is sent once it has grown beyond `fullPacket`. A packet shorter than a header and a small entry is not
/// sent.
constexpr size_t fullPacket = 1349, commonHead = 6, smallestEntry = 11;
constexpr std::string_view callMark = "VelaRPC";

using SyncType = VelaNetworkTransformSyncType;

/// Calls `apply` for each part that is sent, in the order in the packet.
template <class Data, class F> void ForEachPart(Data& data, F apply) {
    auto [position, rotation, scale] = PartsOf(data.syncType);
    if (position)
        for (int i = 0; i < 3; i++) apply(data.position[i]);
    if (rotation) apply(data.rotation.x), apply(data.rotation.y), apply(data.rotation.z), apply(data.rotation.w);
    if (scale)
        for (int i = 0; i < 3; i++) apply(data.localScale[i]);
}

void WriteEntry(ByteWriter& packet, const VelaNetworkTransformSyncData& sample) {
    packet.U32(uint32_t(sample.viewID));
    packet.U8(uint8_t(sample.syncType));
    ForEachPart(sample, [&](float value) { packet.F32(value); });
    if (sample.syncType != SyncType::OwnerInfo) return;
    packet.U32(uint32_t(sample.ownerID.size()));
    packet.Raw(sample.ownerID);
}

/// An object could never return from an invalid place.
bool IsPlace(const VelaNetworkTransformSyncData& sample) {
    constexpr float farthest = 1e10f;
    bool isPlace = std::abs(glm::length(sample.rotation) - 1) < 0.5f;
    ForEachPart(sample, [&](float value) { isPlace &= std::abs(value) < farthest; });
    return isPlace;
}

void LogViews(const std::string& warning) { VelaLogging::Warning(warning, "NetworkViews"); }

} // namespace

SyncedParts PartsOf(SyncType type) {
    auto isOneOf = [type](auto... types) { return type == SyncType::All || ((type == types) || ...); };
    return {isOneOf(SyncType::PositionOnly, SyncType::PositionAndRotation, SyncType::PositionAndScale),
            isOneOf(SyncType::RotationOnly, SyncType::PositionAndRotation, SyncType::RotationAndScale),
            isOneOf(SyncType::ScaleOnly, SyncType::PositionAndScale, SyncType::RotationAndScale)};
}

bool NetworkViews::Register(VelaNetworkTransformView& view) {
    if (views.size() > maximumTransformViewCount) {
        LogViews(fmt::format("reached maximum transform view count: {}", maximumTransformViewCount));
        return false;
    }
    int wanted = view.viewID;
    while (VelaNetworkTransformView* other = Find(view.viewID)) {
        if (other == &view) return true;
        view.viewID++;
    }
    if (view.viewID != wanted)
        LogViews(fmt::format("view id existed: {}, {} will register a new ID.", wanted, view.GetObject().Name()));
    views[view.viewID] = view;
    VelaLogging::Log(fmt::format("register: view id: {}, total:{}", view.viewID, views.size()), "NetworkViews");
    return true;
}

void NetworkViews::Unregister(const VelaNetworkTransformView& view) {
    if (std::erase_if(views, [&](auto& entry) { return !entry.second || entry.second == &view; }))
        VelaLogging::Log(fmt::format("unregister: view id: {}, total:{}", view.viewID, views.size()), "NetworkViews");
}

VelaNetworkTransformView* NetworkViews::Find(int viewID) const {
    auto found = views.find(viewID);
    return found == views.end() ? nullptr : found->second.Get();
}

void NetworkViews::Update() {
    if (samples.empty() || Time::Real() - lastTime < interval) return;
    lastTime = Time::Real();
    for (const std::string& packet : Pack(lastTime)) send(packet);
}

std::vector<std::string> NetworkViews::Pack(double time) {
    std::vector<std::string> packets;
    while (!samples.empty()) {
        ByteWriter packet;
        packet.Raw(head);
        packet.U16(labelTransformView);
        packet.F32(float(time));
        while (!samples.empty() && packet.Bytes().size() <= fullPacket) {
            WriteEntry(packet, samples.front());
            samples.pop_front();
        }
        if (packet.Bytes().size() >= head.size() + commonHead + smallestEntry) packets.push_back(packet.Take());
    }
    return packets;
}

void NetworkViews::Receive(std::string_view packet) const {
    ByteReader reader(packet);
    if (reader.U16() != labelTransformView) return;
    float time = reader.F32();
    while (reader.Left() > 0) {
        VelaNetworkTransformSyncData sample;
        sample.viewID = int(reader.U32());
        sample.syncType = SyncType(reader.U8());
        ForEachPart(sample, [&](float& value) { value = reader.F32(); });
        if (sample.syncType == SyncType::OwnerInfo) sample.ownerID = reader.Raw(reader.U32());
        if (reader.Failed()) return;
        if (!IsPlace(sample)) continue;
        sample.rotation = glm::normalize(sample.rotation);
        if (VelaNetworkTransformView* view = Find(sample.viewID)) view->UpdateSyncData(sample, time);
    }
}

std::string NetworkViews::WriteCall(int viewID, std::string_view component, std::string_view method,
                                    const std::vector<std::string>& parameters) {
    std::string text = fmt::format("{}::{}::{}::{}", callMark, viewID, component, method);
    for (const std::string& parameter : parameters) text += "::" + parameter;
    return text;
}

void NetworkViews::Call(const std::string& text) const {
    constexpr size_t fewestParts = 4;
    std::vector<std::string> parts = Split(text, "::");
    if (parts[0] != callMark) return;
    if (parts.size() < fewestParts) return LogViews("Invalid message format.");
    auto viewID = ReadInteger(parts[1]);
    if (!viewID) return LogViews("Invalid ViewID: " + parts[1]);
    VelaNetworkTransformView* view = Find(*viewID);
    if (!view) return LogViews("View not found: " + parts[1]);
    std::vector<std::string> parameters(parts.begin() + fewestParts, parts.end());
    MethodTable::Repeat(view->GetObject(), parts[2], parts[3], Join(parameters, "::"));
}

} // namespace lumora
