#pragma once

#include "xr/DraggedCameraRotation.h"
#include "xr/ViewPress.h"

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
