#include "ui/canvases/LazyFollowRotation.h"

#include "foundation/values/AngleBetween.h"

#include <cmath>

namespace lumora {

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
