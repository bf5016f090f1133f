#include "xr/pointing/XRScreenPointerController.h"

#include "engine/graphics/Camera.h"
#include "xr/devices/InputHelper.h"

namespace lumora {

void XRScreenPointerController::LateUpdate() {
    Camera* camera = Camera::Main();
    bool touched = InputHelper::TouchPressed();
    if (!camera || (!touched && !InputHelper::MousePresent())) return;
    Ray ray = camera->ScreenRay(touched ? InputHelper::TouchPosition() : InputHelper::MousePosition());
    GetObject().SetPosition(ray.origin);
    GetObject().SetRotation(LookRotation(ray.direction));
}

} // namespace lumora
