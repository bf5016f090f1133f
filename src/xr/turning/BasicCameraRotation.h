#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Turns its object as a head turns: to the sides about the world's upright axis, up and down no further than to the
/// poles, and always level.
class BasicCameraRotation : public Component {
public:
    /// Turns by this many degrees a second; negative is down. Call it each frame.
    void RotateUpDown(float amount);
    /// Turns to the left; negative is to the right.
    void RotateRightLeft(float amount);

protected:
    /// Turns by this many degrees to the right and up.
    void Turn(glm::vec2 degrees);
    /// The angle above the horizon in degrees, exact at the poles too.
    float Tilt() const;
};

} // namespace lumora
