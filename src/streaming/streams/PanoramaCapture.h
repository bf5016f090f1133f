#pragma once

#include "engine/graphics/Camera.h"
#include "engine/graphics/Material.h"

#include <array>

namespace lumora {

/// Draws everything around a camera: six views, combined into a panorama twice as wide as high.
class PanoramaCapture {
public:
    /// `faceSize`: pixels along the side of each view.
    explicit PanoramaCapture(int faceSize = 1024);
    /// The camera's direction is in the middle of the panorama.
    void Draw(Camera& camera, RenderTarget& into);

private:
    std::array<std::shared_ptr<RenderTarget>, 6> faces;
    Material around{"around"};
};

} // namespace lumora
