#pragma once

#include "xr/turning/DraggedCameraRotation.h"
#include "xr/turning/ViewPress.h"

namespace lumora {

/// Looks around with one finger; several hold the view between them.
class TouchCameraRotation : public DraggedCameraRotation {
public:
    void Update() override;
    void OnDisable() override;

private:
    ViewPress press;
    int fingers = 0;
};

} // namespace lumora
