#pragma once

#include "engine/graphics/Camera.h"
#include "engine/graphics/Material.h"

#include <array>

namespace lumora {

/// Draws all that lies around a camera: six views to all sides, put together as a panorama twice as wide as high.
class PanoramaCapture {
public:
    /// `faceSize`: pixels along the side of each view.
    explicit PanoramaCapture(int faceSize = 1024);
    /// What the camera looks at comes into the middle.
    void Draw(Camera& camera, RenderTarget& into);

private:
    std::array<std::shared_ptr<RenderTarget>, 6> faces;
    Material around{"around"};
};

} // namespace lumora
