#pragma once

#include "editions/extras/WaypointCircuit.h"

namespace lumora {

/// The cars behind a locomotive. Each one follows the path of the one before.
class Snake : public Component {
public:
    Snake(std::vector<Ref<Object>> segments, float segmentSpacing)
        : segments(std::move(segments)), segmentSpacing(segmentSpacing) {}

    /// Puts the cars on the track behind a locomotive that is at this distance.
    void ResetSnake(const WaypointCircuit& circuit, float startDistance);
    void LateUpdate() override;

    bool isRunning = false;

private:
    void PlaceSegments(float part);

    std::vector<Ref<Object>> segments;
    const float segmentSpacing;
    /// Past places of the locomotive, one car spacing apart.
    std::vector<glm::vec3> breadcrumbs;
};

} // namespace lumora
