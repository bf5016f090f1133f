#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <vector>

namespace lumora {

/// A point on a track, and the direction of the track there.
struct RoutePoint {
    glm::vec3 position{0};
    /// Has length 1, or 0 if the track has no length.
    glm::vec3 direction{0};
};

/// A closed track through waypoints. Distances are in metres along the track, from the first waypoint.
class WaypointCircuit : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(bool, smoothRoute, false, "a curve through the waypoints, not straight lines between them");
    SETTING(bool, reverseOrder, false, "a train's cars begin ahead of its locomotive");
    /// The waypoints in the order of the track. If empty, the object's children are used.
    std::vector<Ref<Object>> waypoints;
    /// The index, in the order in which the waypoints were created, of the one that became the first.
    int startIndex = 0;

    /// Reads the waypoints' current positions.
    void ResetCircuit();
    /// Whether the track has a length, that is, whether at least two waypoints are apart.
    bool Usable() const { return Length() > 0; }
    float Length() const { return distances.empty() ? 0 : distances.back(); }
    /// The distance of each waypoint from the first one; the last entry is the length of the whole track.
    const std::vector<float>& Distances() const { return distances; }

    // Any distance is valid, because the track is closed. The track must be usable.
    glm::vec3 GetRoutePosition(float distance) const;
    RoutePoint GetRoutePoint(float distance) const;
    float Wrap(float distance) const;

    /// Where a train last was on this track.
    glm::vec3 lastPosition{0};
    float lastPositionDistance = 0;

private:
    /// The first point is repeated at the end.
    std::vector<glm::vec3> points;
    std::vector<float> distances;
};

} // namespace lumora
