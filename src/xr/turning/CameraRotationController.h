#pragma once

#include "xr/turning/DraggedCameraRotation.h"
#include "xr/turning/ViewPress.h"

namespace lumora {

/// Looks around with the mouse: with the left button where no interface lies, with the right one anywhere, and without
/// a button while Alt is held.
class CameraRotationController : public DraggedCameraRotation {
public:
    void Start() override;
    void Update() override;
    void OnDisable() override;
    void OnFocus(bool focused) override;

    /// Looks straight ahead again.
    void ResetRotation();

private:
    void EndDrags();

    ViewPress leftPress;
};

} // namespace lumora
