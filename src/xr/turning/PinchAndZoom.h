#pragma once

#include "xr/devices/CameraRig.h"

#include <optional>

namespace lumora {

/// Zooms the flat view with wheel, two fingers and buttons, towards where the viewer looks and within the edition's
/// bounds.
class PinchAndZoom : public Component {
public:
    explicit PinchAndZoom(CameraRig rig) : rig(std::move(rig)) {}
    void Update() override;
    /// The view is as wide again as the edition begins.
    void OnDisable() override;

    void ZoomIn();
    void ZoomOut();
    /// Wider by so many units, each of so many degrees.
    void Zoom(float deltaMagnitudeDiff, float speed);

private:
    void Glide();

    const CameraRig rig;
    /// Where a zoom that still moves will end, and the last angle on the way there.
    std::optional<float> target;
    float last = 0;
};

} // namespace lumora
