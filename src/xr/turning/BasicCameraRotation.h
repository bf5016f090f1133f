#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Turns its object as a head turns: to the sides about the world's upright axis, up and down no further than to the
/// poles, and always level.
class BasicCameraRotation : public Component {
public:
    /// So many degrees a second, to be called each frame: up, or down when negative.
    void RotateUpDown(float amount);
    /// To the left, or to the right when negative.
    void RotateRightLeft(float amount);

protected:
    /// Degrees to the right and up.
    void Turn(glm::vec2 degrees);
    /// Degrees above the horizon; exact at the poles too.
    float Tilt() const;
};

} // namespace lumora
