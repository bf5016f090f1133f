#pragma once

#include "engine/scene/Component.h"
#include "foundation/edition/SettingsClass.h"
#include "streaming/transport/NetworkViews.h"
#include "streaming/transport/VelaPacket.h"

namespace lumora {

/// Keeps its object at the same place on all devices of a link. The owner's device moves it, and the others follow.
class VelaNetworkTransformView : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(int, viewID, 1, "the same on all devices; the next free one where it is taken");
    SETTING(bool, overRoom, false, "through a room of the WebSocket link, not over the stream link");
    SETTING(float, syncFPS, 20, "how often the owner tells where it is, in a second");
    SETTING(bool, syncPosition, true, "its position travels");
    SETTING(bool, syncRotation, true, "its rotation travels");
    SETTING(bool, syncScale, false, "its size travels");

    bool IsOwner() const { return isOwner; }
    void SetIsOwner(bool on);
    void TakeOwnership();
    /// Calls a method on the copies of the object on other devices, or on all copies.
    void RPCSend(std::string_view component, std::string_view method, const std::vector<std::string>& parameters = {},
                 VelaSendType to = VelaSendType::Others);

    /// Called by the link, with the sender's time.
    void UpdateSyncData(const VelaNetworkTransformSyncData& sample, float timestamp);
    /// Call this when another device's clock may have started again.
    void ResetNetworkObjectSyncTimestamp() { lastReceived = target = current = 0; }

    /// In a room: the device that moves the object.
    std::string ownerID, templateName;

    void Start() override;
    void Update() override;
    void LateUpdate() override;
    void OnDestroy() override;

private:
    VelaNetworkTransformSyncType SyncType() const;
    void EnqueueTransformSyncData();
    void Park();

    NetworkViews* views = nullptr;
    Ref<Component> link;
    bool isOwner = false;
    /// For how many seconds other devices are ignored after this one has taken the object.
    float settling = 0;
    float sinceSample = 0;
    VelaNetworkTransformSyncData received;
    /// Times of the sender: that of the sample before, that of the latest sample, and that of this copy's present
    /// place.
    float lastReceived = 0, target = 0, current = 0;
};

} // namespace lumora
