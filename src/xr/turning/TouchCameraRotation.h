#pragma once

#include "xr/turning/DraggedCameraRotation.h"
#include "xr/turning/ViewPress.h"

namespace lumora {

/// Looks around with one finger, or with the middle between several fingers.
class TouchCameraRotation : public DraggedCameraRotation {
public:
    void Update() override;
    void OnDisable() override;

private:
    ViewPress press;
    int fingers = 0;
};

} // namespace lumora
