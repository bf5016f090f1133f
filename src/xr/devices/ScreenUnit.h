#pragma once

#include "engine/graphics/Camera.h"

#include <algorithm>

namespace lumora {

/// The pixels of a unit for what stands in the picture on a flat screen. They follow the screen's height, as long as a
/// description fits across.
inline float PixelsPerUnit(const Camera& camera) {
    glm::vec2 pixels = glm::max(camera.PixelSize(), 1.0f) / glm::vec2(560, 720);
    return std::min(pixels.x, pixels.y);
}

} // namespace lumora
