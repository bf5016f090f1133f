#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"

#include <string>

namespace lumora {

class VelaHeadsetDiscovery;
class VelaNetworkManager;

/// Connects a guide's station to one headset at a time, and keeps the states in the list of headsets up to date.
class VelaConnectionManager : public Component {
public:
    VelaConnectionManager(VelaNetworkManager& manager, VelaHeadsetDiscovery& discovery)
        : manager(manager), discovery(discovery) {}

    /// Disconnects the last headset first. Does nothing for a headset that is being connected.
    void ConnectToVelaServer(const std::string& headsetUniqueId);
    void CloseConnection();

    bool IsConnected() const;
    /// False when the headset has sent this station away, or was never asked for.
    bool LooksForHeadset() const;
    /// The ids of headsets; empty when there is none.
    const std::string& CurrentConnectingHeadsetId() const { return currentConnectingHeadsetId; }
    const std::string& CurrentConnectedHeadsetId() const { return currentConnectedHeadsetId; }
    /// "Idle", "Connecting", "Connected" or "Lost".
    std::string GetConnectionState() const;

    /// Raised when the link starts looking for a headset.
    Event<> onConnectionBegins;
    /// Get the headset's address.
    Event<const std::string&> onConnectionEstablished, onConnectionLostEvent;
    /// Gets the headset's id. The link still looks for the headset, which may answer later, unless it has sent this
    /// station away.
    Event<const std::string&> onConnectionFailed;
    Event<> onConnectionClosed;

    void Awake() override;
    void Update() override;
    /// After a pause the link opens again, and the last headset is connected again.
    void OnPause(bool paused) override;
    void OnFocus(bool focused) override;

private:
    void OnConnectionFound(const std::string& serverIP);
    void OnConnectionLost(const std::string& serverIP);
    void ClearConnectingFlag();
    void Fail(const std::string& headsetUniqueId);
    Routine Resume(std::string headset);

    VelaNetworkManager& manager;
    VelaHeadsetDiscovery& discovery;
    std::string currentConnectingHeadsetId, currentConnectedHeadsetId;
    /// `wantedHeadset`: the last one that was asked for, until the connection is closed. `resumedHeadset`: the one that
    /// a pause has disconnected.
    std::string wantedHeadset, resumedHeadset;
    double connectionStartTime = 0;
    RoutineHandle resuming;
};

} // namespace lumora
