#pragma once

#include "engine/base/Maths.h"

namespace lumora {

/// Makes an object follow the head: it rests while the head turns a little, and glides after it when the head turns
/// far.
struct LazyFollowRotation {
    /// Off: the object follows the head at once.
    bool useLerp = false;
    /// The angles of the head that count; the others are 0.
    bool followX = true, followY = true, followZ = true;
    /// In degrees: the angle at which the object begins to move, and the angle below which it rests again.
    float deadzone = 30, reengageAngle = 3;
    float lerpSpeed = 4;
    bool isReorienting = false;

    glm::quat Mask(const glm::quat& target) const;
    /// The rotation for an object that appears.
    glm::quat Snap(const glm::quat& target);
    /// The rotation for this frame.
    glm::quat Step(const glm::quat& current, const glm::quat& target, float seconds);
};

} // namespace lumora
