#pragma once

#include "xr/turning/BasicCameraRotation.h"

namespace lumora {

/// Looks around with the arrow keys in a flat view, while they choose nothing: a view's height in a second, so slower
/// when zoomed in.
class KeyCameraRotation : public BasicCameraRotation {
public:
    void Update() override;

private:
    /// To the right and up, in views a second.
    glm::vec2 speed{0};
};

} // namespace lumora
