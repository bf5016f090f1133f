#pragma once

#include "xr/turning/BasicCameraRotation.h"

namespace lumora {

/// Looks around with the arrow keys in a flat view, while they select nothing. The speed is one height of the view in a
/// second, so it is slower when zoomed in.
class KeyCameraRotation : public BasicCameraRotation {
public:
    void Update() override;

private:
    /// To the right and up, in heights of the view a second.
    glm::vec2 speed{0};
};

} // namespace lumora
