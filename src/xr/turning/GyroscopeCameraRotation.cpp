/*
 * Turns the view by the difference between two successive attitudes of the device, so the first
 * reading after enabling only sets the start.
 */
#include "xr/turning/GyroscopeCameraRotation.h"

#include "engine/xr/DeviceServices.h"

namespace lumora {

void GyroscopeCameraRotation::Update() {
    auto attitude = DeviceServices::Get().Attitude();
    if (!attitude) return SetEnabled(false);
    glm::vec3 angles = EulerAngles(*attitude);
    glm::vec2 now(angles.y, -angles.x);
    if (auto before = std::exchange(last, now)) Turn({WrapSigned(now.x - before->x), WrapSigned(now.y - before->y)});
}

} // namespace lumora
