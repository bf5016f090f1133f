#pragma once

#include "xr/turning/BasicCameraRotation.h"

#include <optional>

namespace lumora {

/// Turns the view as the device itself is turned, on top of what fingers do. Without a gyroscope it switches itself
/// off.
class GyroscopeCameraRotation : public BasicCameraRotation {
public:
    void OnEnable() override { last.reset(); }
    void Update() override;

private:
    /// The last turn in degrees to the right and up.
    std::optional<glm::vec2> last;
};

} // namespace lumora
