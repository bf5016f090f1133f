#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"

#include <string>

namespace lumora {

class VelaHeadsetDiscovery;
class VelaNetworkManager;

/// Connects a guide's station to one headset at a time, and keeps the headsets' records true.
class VelaConnectionManager : public Component {
public:
    VelaConnectionManager(VelaNetworkManager& manager, VelaHeadsetDiscovery& discovery)
        : manager(manager), discovery(discovery) {}

    /// Leaves the headset before, if there is one. A headset that is being connected is not asked again.
    void ConnectToVelaServer(const std::string& headsetUniqueId);
    void CloseConnection();

    bool IsConnected() const;
    /// By their ids; empty without one.
    const std::string& CurrentConnectingHeadsetId() const { return currentConnectingHeadsetId; }
    const std::string& CurrentConnectedHeadsetId() const { return currentConnectedHeadsetId; }
    /// "Idle", "Connecting", "Connected" or "Lost".
    std::string GetConnectionState() const;

    /// The link now looks for a headset.
    Event<> onConnectionBegins;
    /// With the headset's address.
    Event<const std::string&> onConnectionEstablished, onConnectionLostEvent;
    /// With its id. It is still looked for and may yet answer, unless it has sent this station away.
    Event<const std::string&> onConnectionFailed;
    Event<> onConnectionClosed;

    void Awake() override;
    void Update() override;
    /// The link opens anew after it; the headset that was watched or looked for is connected again.
    void OnPause(bool paused) override;
    void OnFocus(bool focused) override { OnPause(!focused); }

private:
    void OnConnectionFound(const std::string& serverIP);
    void OnConnectionLost(const std::string& serverIP);
    void ClearConnectingFlag();
    void Fail(const std::string& headsetUniqueId);
    Routine Resume(std::string headset);

    VelaNetworkManager& manager;
    VelaHeadsetDiscovery& discovery;
    std::string currentConnectingHeadsetId, currentConnectedHeadsetId;
    /// The last one that was asked for, until the connection is closed; and the one to which a pause has put an end.
    std::string wantedHeadset, resumedHeadset;
    double connectionStartTime = 0;
    RoutineHandle resuming;
};

} // namespace lumora
