#pragma once

#include "xr/devices/CameraRig.h"

#include <optional>

namespace lumora {

/// Zooms the flat view with wheel, two fingers and buttons, towards the middle of the view and within the edition's
/// limits.
class PinchAndZoom : public Component {
public:
    explicit PinchAndZoom(CameraRig rig) : rig(std::move(rig)) {}
    void Update() override;
    /// Sets the view back to the edition's usual angle.
    void OnDisable() override;

    void ZoomIn();
    void ZoomOut();
    /// Makes the view wider by `deltaMagnitudeDiff` units of `speed` degrees.
    void Zoom(float deltaMagnitudeDiff, float speed);

private:
    void Glide();

    const CameraRig rig;
    /// The angle at which a running zoom will end, and the last angle on the way there.
    std::optional<float> target;
    float last = 0;
};

} // namespace lumora
