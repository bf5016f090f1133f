#pragma once

#include "editions/extras/WaypointCircuit.h"

#include <string>

namespace lumora {

/// How a locomotive drives, and what happens on the way.
class TrainDriving : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(float, routeSpeed, 1.2f, "metres a second");
    SETTING(float, lookAheadDistance, 0.1f, "metres along the track to where its front points");
    SETTING(bool, varyingSpeed, false, "the speed follows waypointSpeedFactors");
    SETTING(float, initialSpeed, 1, "with which it starts then");
    SETTING(float, rateOfChange, 1, "how quickly it takes up another speed: an exponent, as below");
    SETTING(std::vector<float>, waypointSpeedFactors, {},
            "for the way behind each waypoint, an exponent of routeSpeed in centimetres: 0 is a halt, 1 that speed");
    SETTING(std::vector<std::string>, waypointScripts, {}, "for each waypoint, a tour script that runs as it passes");
    SETTING(std::vector<float>, waypointDelays, {}, "and so many seconds later");
};

/// Drives its object round and round on a track. The object aims at a point ahead, so it takes corners in a curve.
class BetterWaypointFollower : public Component {
public:
    explicit BetterWaypointFollower(TrainDriving driving) : driving(std::move(driving)) {}

    /// False if the track has no length; then nothing changes.
    bool StartFollowing(WaypointCircuit& track, float startDistance);
    /// The path that a vehicle takes on a track, with curves at the corners. The rails are laid along it.
    static std::vector<glm::vec3> DrivenWay(const WaypointCircuit& track);

    void Update() override;

    Ref<WaypointCircuit> circuit;
    bool isPaused = false;
    float progressDistance = 0, currentSpeed = 0;

private:
    void ResetWaypointCircuit(float startDistance);
    /// Starts again when the track was moved or turned.
    void CheckCircuitMovement();
    void PassWaypoint();
    void ChangeSpeed();

    const TrainDriving driving;
    size_t lastWaypoint = 0;
    glm::vec3 circuitPosition{0};
    glm::quat circuitRotation{1, 0, 0, 0};
};

} // namespace lumora
