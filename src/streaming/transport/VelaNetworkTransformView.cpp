#include "streaming/transport/VelaNetworkTransformView.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/Object.h"
#include "streaming/transport/StreamedViews.h"
#include "streaming/transport/VelaWebSocketManager.h"

#include <algorithm>
#include <cmath>

namespace lumora {

[[maybe_unused]] static const bool objectCanBeTaken = MethodTable::Add<VelaNetworkTransformView>(
    "TakeOwnership", [](VelaNetworkTransformView& view, auto) { view.TakeOwnership(); });
/// The text is "Component::Method", then "::" before each parameter.
[[maybe_unused]] static const bool copiesCanBeCalled =
    MethodTable::Add<VelaNetworkTransformView>("RPCSend", [](VelaNetworkTransformView& view, std::string_view call) {
        auto parts = Split(call, "::");
        if (parts.size() >= 2) view.RPCSend(parts[0], parts[1], {parts.begin() + 2, parts.end()});
    });

void VelaNetworkTransformView::Start() {
    if (overRoom) {
        auto* room = VelaWebSocketManager::Instance();
        if (room) link = room, views = &room->Views();
        if (room && room->IsRoomMaster() && templateName.empty()) isOwner = true;
    } else if (StreamedViews* streamed = StreamedViews::OfLink()) {
        link = streamed;
        views = &streamed->Views();
        if (streamed->IsServer()) isOwner = true;
    }
    if (views && !views->Register(*this)) views = nullptr;
}

void VelaNetworkTransformView::OnDestroy() {
    if (link && views) views->Unregister(*this);
}

void VelaNetworkTransformView::SetIsOwner(bool on) {
    isOwner = on;
    ResetNetworkObjectSyncTimestamp();
    if (!on) return;
    settling = 1;
    EnqueueTransformSyncData();
}

void VelaNetworkTransformView::TakeOwnership() {
    SetIsOwner(true);
    auto* room = VelaWebSocketManager::Instance();
    if (!overRoom || !room || !link) return;
    ownerID = room->Wsid();
    views->Enqueue({viewID, VelaNetworkTransformSyncType::OwnerInfo, {}, {1, 0, 0, 0}, {}, ownerID});
}

VelaNetworkTransformSyncType VelaNetworkTransformView::SyncType() const {
    using Type = VelaNetworkTransformSyncType;
    constexpr Type types[] = {
        Type::None,      Type::PositionOnly,     Type::RotationOnly,     Type::PositionAndRotation,
        Type::ScaleOnly, Type::PositionAndScale, Type::RotationAndScale, Type::All};
    return types[int(syncPosition) + 2 * int(syncRotation) + 4 * int(syncScale)];
}

void VelaNetworkTransformView::EnqueueTransformSyncData() {
    if (!link || !views || SyncType() == VelaNetworkTransformSyncType::None) return;
    Object& object = GetObject();
    views->Enqueue({viewID, SyncType(), object.Position(), object.Rotation(), object.LocalScale(), {}});
}

void VelaNetworkTransformView::RPCSend(std::string_view component, std::string_view method,
                                       const std::vector<std::string>& parameters, VelaSendType to) {
    std::string call = NetworkViews::WriteCall(viewID, component, method, parameters);
    if (!link) return;
    if (overRoom)
        VelaWebSocketManager::The().Send(
            call, to == VelaSendType::All ? VelaWebSocketSendType::All : VelaWebSocketSendType::Others,
            VelaWebSocketDataFormat::Text);
    else
        VelaNetworkManager::The().Send({VelaPacketDataType::stringData, to, 0, {}, std::move(call)}, false);
}

void VelaNetworkTransformView::Update() {
    auto passed = float(Time::Delta());
    if (settling > 0) {
        settling -= passed;
    } else if (isOwner && (sinceSample += passed) * syncFPS > 1) {
        sinceSample = std::fmod(sinceSample, 1 / syncFPS);
        EnqueueTransformSyncData();
    }
}

void VelaNetworkTransformView::UpdateSyncData(const VelaNetworkTransformSyncData& sample, float timestamp) {
    // An infinite time stamp would make all later ones look too old.
    if (settling > 0 || !std::isfinite(timestamp)) return;
    // An object that this device has moved stays visible.
    if (std::exchange(isOwner, false)) lastReceived = target = current = timestamp;
    if (sample.syncType == VelaNetworkTransformSyncType::OwnerInfo) {
        ownerID = sample.ownerID;
        return;
    }
    received = sample;
    if (timestamp <= lastReceived) return;
    lastReceived = current = target;
    target = timestamp;
}

/// Moves the object towards the latest place. It arrives when the next one is due.
void VelaNetworkTransformView::LateUpdate() {
    if (isOwner || settling > 0 || !link) return;
    // What an edition has put into a room has a place before another device tells of it.
    if (lastReceived <= 0) return overRoom && templateName.empty() ? void() : Park();
    current += float(Time::Delta());
    float step = target > lastReceived ? std::clamp((current - lastReceived) / (target - lastReceived), 0.0f, 1.0f) : 1;
    Object& object = GetObject();
    auto [position, rotation, scale] = PartsOf(received.syncType);
    if (position) object.SetPosition(glm::mix(object.Position(), received.position, step));
    if (rotation) object.SetRotation(glm::slerp(object.Rotation(), received.rotation, step));
    if (scale) object.SetLocalScale(glm::mix(object.LocalScale(), received.localScale, step));
}

/// Hides the object until its place is known.
void VelaNetworkTransformView::Park() {
    constexpr float farBelow = -2147483648.0f;
    GetObject().SetPosition({0, farBelow, 0});
    GetObject().SetRotation({1, 0, 0, 0});
    GetObject().SetLocalScale(1);
}

} // namespace lumora
