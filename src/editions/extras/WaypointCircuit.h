#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <vector>

namespace lumora {

/// A place on a track, and where the track leads from there.
struct RoutePoint {
    glm::vec3 position{0};
    /// Length 1, or zero where the track leads nowhere.
    glm::vec3 direction{0};
};

/// A closed track through waypoints. Distances are metres along it, from the first one.
class WaypointCircuit : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(bool, smoothRoute, false, "a curve through the waypoints, not straight lines between them");
    SETTING(bool, reverseOrder, false, "a train's cars begin ahead of its locomotive");
    /// In the order of the track. None: the object's children.
    std::vector<Ref<Object>> waypoints;
    /// Which of the waypoints, as its maker had them, was made the first.
    int startIndex = 0;

    /// Takes the waypoints as they stand now.
    void ResetCircuit();
    /// Two of them stand apart: there is a way to go.
    bool Usable() const { return Length() > 0; }
    float Length() const { return distances.empty() ? 0 : distances.back(); }
    /// From the first waypoint to each one, and at the end back to the first.
    const std::vector<float>& Distances() const { return distances; }

    // Any distance: the track goes round and round. It must be usable.
    glm::vec3 GetRoutePosition(float distance) const;
    RoutePoint GetRoutePoint(float distance) const;
    float Wrap(float distance) const;

    /// Where a train last was on it.
    glm::vec3 lastPosition{0};
    float lastPositionDistance = 0;

private:
    /// The first point stands at the end again.
    std::vector<glm::vec3> points;
    std::vector<float> distances;
};

} // namespace lumora
