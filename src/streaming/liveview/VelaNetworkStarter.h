#pragma once

#include "engine/scene/Component.h"

namespace lumora {

class VelaHeadsetDiscovery;
class VelaNetworkManager;

/// Gives this device its part in the live view. A headset offers its view while the user allows it, and announces it in
/// the network. There it also learns which stations belong to its project: only those may watch. A guide's station
/// lists the headsets that it hears.
class VelaNetworkStarter : public Component {
public:
    /// `discovery` is set on a station.
    VelaNetworkStarter(VelaNetworkManager& manager, VelaHeadsetDiscovery* discovery)
        : manager(manager), discovery(discovery) {}

    void Awake() override;
    void Update() override;

private:
    void StartAsHeadset();
    void AdmitStations();
    Routine AdmitTypedStation();
    void OnRunVelaServerChanged(bool run);
    Routine ApplyRunVelaServer(bool run);

    VelaNetworkManager& manager;
    VelaHeadsetDiscovery* discovery;
    RoutineHandle applying;
};

} // namespace lumora
