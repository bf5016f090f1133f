#include "ui/canvases/LazyFollowRotation.h"

#include <cmath>

namespace lumora {

static float AngleBetween(const glm::quat& a, const glm::quat& b) {
    float dot = std::min(std::abs(glm::dot(a, b)), 1.0f);
    return dot > 0.999999f ? 0 : glm::degrees(2 * std::acos(dot));
}

glm::quat LazyFollowRotation::Mask(const glm::quat& target) const {
    return Euler(EulerAngles(target) * glm::vec3(followX, followY, followZ));
}

glm::quat LazyFollowRotation::Snap(const glm::quat& target) {
    isReorienting = false;
    return Mask(target);
}

glm::quat LazyFollowRotation::Step(const glm::quat& current, const glm::quat& target, float seconds) {
    glm::quat masked = Mask(target);
    if (!useLerp) return masked;
    float angle = AngleBetween(current, masked);
    isReorienting = angle > (isReorienting ? reengageAngle : deadzone);
    return isReorienting ? glm::slerp(current, masked, 1 - std::exp(-lerpSpeed * seconds)) : current;
}

} // namespace lumora
