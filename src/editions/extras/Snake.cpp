#include "editions/extras/Snake.h"

#include "engine/base/Log.h"

namespace lumora {

void Snake::ResetSnake(const WaypointCircuit& circuit, float startDistance) {
    Log::Warning("[Train Snake ResetSnake] Position snake segments for Circuit: {}Length: {} Start distance: {}",
                 circuit.GetObject().Name(), circuit.Length(), startDistance);
    float back = circuit.reverseOrder ? 1 : -1;
    glm::vec3 previous = GetObject().Position();
    breadcrumbs = {previous};
    for (size_t number = 0; number < segments.size(); number++) {
        float distance = startDistance + back * segmentSpacing * float(number + 1);
        glm::vec3 place = circuit.GetRoutePosition(distance);
        if (circuit.smoothRoute) {
            // An upper limit for the steps, because a curve is longer than the distances between its waypoints.
            constexpr int mostSteps = 5000;
            for (int step = 0; step < mostSteps; step++) {
                float apart = glm::distance(place, previous);
                if (std::abs(apart - segmentSpacing) <= segmentSpacing / 10) break;
                distance += back * 0.1f * (apart < segmentSpacing ? 1.f : -1.f);
                place = circuit.GetRoutePosition(distance);
            }
        }
        breadcrumbs.push_back(place);
        // Hide the last cars if the track is so short that the locomotive would run into them.
        bool fits = segmentSpacing * float(number + 2) <= circuit.Length();
        if (segments[number]) segments[number]->SetActive(fits);
        previous = place;
    }
    isRunning = true;
    PlaceSegments(0);
}

void Snake::LateUpdate() {
    if (!isRunning) return;
    glm::vec3 head = GetObject().Position();
    float gone = glm::distance(head, breadcrumbs.front());
    if (gone >= segmentSpacing) {
        breadcrumbs.pop_back();
        breadcrumbs.insert(breadcrumbs.begin(), head);
        gone = std::fmod(gone, segmentSpacing);
    }
    if (gone > 0) PlaceSegments(gone / segmentSpacing);
}

void Snake::PlaceSegments(float part) {
    for (size_t i = 0; i < segments.size(); i++) {
        if (!segments[i]) continue;
        glm::vec3 ahead = i ? breadcrumbs[i - 1] : GetObject().Position();
        glm::vec3 way = breadcrumbs[i] - breadcrumbs[i + 1], next = ahead - breadcrumbs[i];
        segments[i]->SetPosition(breadcrumbs[i + 1] + way * part);
        if (glm::dot(way, way) < 1e-10f) continue;
        if (glm::dot(next, next) < 1e-10f) next = way;
        segments[i]->SetRotation(glm::slerp(LookRotation(way), LookRotation(next), part));
    }
}

} // namespace lumora
