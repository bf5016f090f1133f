#include "foundation/values/ViewAngles.h"

#include "engine/graphics/Camera.h"
#include "engine/graphics/Display.h"
#include "foundation/values/RecordValues.h"

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

/// The direction of the middle of the picture, which need not be straight ahead of the camera.
glm::quat CameraRotation() {
    Camera* camera = Camera::Main();
    if (!camera) return {1, 0, 0, 0};
    glm::quat rotation = camera->GetObject().Rotation();
    return camera->shift == glm::vec2(0) ? rotation : rotation * LookRotation({camera->shift, 1});
}

/// The ratio of width to height at which the tour's angle is measured.
float MeasuredAspect(int fovMode, float aspect) {
    return fovMode == HorizontalFov ? aspect : fovMode == DiagonalFov ? std::sqrt(1 + aspect * aspect) : 1;
}

/// The angle of a picture that is `factor` times as wide, at the same distance.
float Widened(float degrees, float factor) {
    return glm::degrees(2 * std::atan(std::tan(glm::radians(degrees) / 2) * factor));
}

} // namespace

float GetCameraPan() {
    float yaw = EulerAngles(CameraRotation()).y;
    return yaw > 180 ? 360 - yaw : -yaw;
}

float GetCameraTilt() {
    glm::vec3 forward = CameraRotation() * glm::vec3(0, 0, 1);
    return glm::degrees(std::asin(std::clamp(forward.y, -1.0f, 1.0f)));
}

float GetCameraRoll() { return EulerAngles(CameraRotation()).z; }

float GetCameraFov(int fovMode) {
    Camera* camera = Camera::Main();
    // When the window mirrors a headset, its own shape does not count, but that of the headset's view.
    if (camera && camera->mirrors) camera = camera->mirrors.Get();
    return camera ? Widened(camera->fieldOfView, MeasuredAspect(fovMode, camera->Aspect())) : 0;
}

float CalculateVerticalFOV(float fov, int fovMode, float aspect) {
    if (fovMode != HorizontalFov && fovMode != DiagonalFov) return std::clamp(fov, 10.0f, 170.0f);
    if (aspect <= 0)
        aspect = static_cast<float>(Display::Size().x) / static_cast<float>(std::max(Display::Size().y, 1));
    return Widened(fov, 1 / MeasuredAspect(fovMode, aspect));
}

float FromPercentageToAngle(float percentage, float ratio) {
    return glm::degrees(std::atan2(percentage * ratio, 50.0f));
}

std::pair<float, float> AnglesInNode(const Record& node, float pan, float tilt) {
    if (node["flat"] != "1") return {pan, tilt};
    float width = GetDictFloat(node, "width"), height = GetDictFloat(node, "height");
    float ratio = height < width ? height / width : 1;
    pan = FromPercentageToAngle(pan, ratio);
    // The sides of a flat picture are farther away, so the same height is seen at a smaller angle there.
    return {pan, FromPercentageToAngle(tilt * std::cos(glm::radians(pan)), ratio)};
}

} // namespace lumora
