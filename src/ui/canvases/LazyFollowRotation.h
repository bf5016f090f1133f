#pragma once

#include "engine/base/Maths.h"

namespace lumora {

/// Lets something trail the head: it rests while the head turns a little, and glides after it when the head turns far.
struct LazyFollowRotation {
    /// Off: it is where the head is at once.
    bool useLerp = false;
    /// Which of the head's angles count; the others are 0.
    bool followX = true, followY = true, followZ = true;
    /// Degrees from which on it starts to move, and below which it rests again.
    float deadzone = 30, reengageAngle = 3;
    float lerpSpeed = 4;
    bool isReorienting = false;

    glm::quat Mask(const glm::quat& target) const;
    /// For when it appears.
    glm::quat Snap(const glm::quat& target);
    /// The rotation for this frame.
    glm::quat Step(const glm::quat& current, const glm::quat& target, float seconds);
};

} // namespace lumora
