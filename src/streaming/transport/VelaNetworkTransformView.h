#pragma once

#include "engine/scene/Component.h"
#include "foundation/edition/SettingsClass.h"
#include "streaming/transport/NetworkViews.h"
#include "streaming/transport/VelaPacket.h"

namespace lumora {

/// Keeps its object at the same place on all devices of a link. The owner's device moves it, the others follow.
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
    /// Has other devices' copies of the object do this, or all copies.
    void RPCSend(std::string_view component, std::string_view method, const std::vector<std::string>& parameters = {},
                 VelaSendType to = VelaSendType::Others);

    /// Told by the link, with the sender's time.
    void UpdateSyncData(const VelaNetworkTransformSyncData& sample, float timestamp);
    /// Another device's clock may begin anew.
    void ResetNetworkObjectSyncTimestamp() { lastReceived = target = current = 0; }

    /// Of the room's peers: who moves it.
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
    /// Seconds for which others are not heard, once this device has taken the object.
    float settling = 0;
    float sinceSample = 0;
    VelaNetworkTransformSyncData received;
    /// In the sender's time: of the sample before, of the latest, and how far this copy has come.
    float lastReceived = 0, target = 0, current = 0;
};

} // namespace lumora
