#include "editions/extras/WaypointCircuit.h"

#include <algorithm>

namespace lumora {

void WaypointCircuit::ResetCircuit() {
    std::erase_if(waypoints, [](auto& waypoint) { return !waypoint; });
    if (waypoints.empty()) waypoints.assign(GetObject().Children().begin(), GetObject().Children().end());
    points.clear();
    distances.clear();
    if (waypoints.size() < 2) return;
    for (size_t i = 0; i <= waypoints.size(); i++) {
        points.push_back(waypoints[i % waypoints.size()]->Position());
        distances.push_back(i ? distances.back() + glm::distance(points[i - 1], points[i]) : 0);
    }
}

float WaypointCircuit::Wrap(float distance) const {
    return std::clamp(distance - std::floor(distance / Length()) * Length(), 0.f, Length());
}

glm::vec3 WaypointCircuit::GetRoutePosition(float distance) const {
    float wrapped = Wrap(distance);
    size_t count = points.size() - 1;
    auto next = size_t(std::ranges::lower_bound(distances, wrapped) - distances.begin());
    size_t last = (next + count - 1) % count;
    float step = distances[next] - distances[last];
    float t = step != 0 ? std::clamp((wrapped - distances[last]) / step, 0.f, 1.f) : 0;
    if (!smoothRoute) return glm::mix(points[last], points[next], t);
    glm::vec3 before = points[(next + count - 2) % count], from = points[last], to = points[next % count],
              after = points[(next + 1) % count];
    return 0.5f * (2.f * from + (to - before) * t + (2.f * before - 5.f * from + 4.f * to - after) * t * t +
                   (3.f * from - before - 3.f * to + after) * t * t * t);
}

RoutePoint WaypointCircuit::GetRoutePoint(float distance) const {
    constexpr float ahead = 0.1f;
    glm::vec3 position = GetRoutePosition(distance);
    return {position, Normalised(GetRoutePosition(distance + ahead) - position)};
}

} // namespace lumora
