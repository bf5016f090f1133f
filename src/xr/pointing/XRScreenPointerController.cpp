/*
 * Lays the object on the camera's ray through one screen point: that of a touch first, then the
 * middle of an area selected by keys while the mouse rests, else the mouse.
 */
#include "xr/pointing/XRScreenPointerController.h"

#include "engine/graphics/Camera.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/Rectangle.h"
#include "xr/devices/InputHelper.h"

namespace lumora {

void XRScreenPointerController::LateUpdate() {
    Camera* camera = Camera::Main();
    // With neither finger nor mouse, the object keeps its last pose.
    if (!camera || (!InputHelper::TouchPressed() && !InputHelper::MousePresent())) return;
    Ray ray = camera->ScreenRay(PointedAt());
    GetObject().SetPosition(ray.origin);
    GetObject().SetRotation(LookRotation(ray.direction));
}

glm::vec2 XRScreenPointerController::PointedAt() {
    if (InputHelper::TouchPressed()) return InputHelper::TouchPosition();
    glm::vec2 mouse = InputHelper::MousePosition();
    auto hit = Pointers::Get().Under(PointerId::Keys);
    // Only an area has its name at the pointer; parts of the interface show theirs themselves.
    Ref<Object> selected = hit && !hit->object->Get<Rectangle>() ? hit->object : nullptr;
    if (selected != keySelected) {
        keySelected = selected;
        restingPlace = mouse;
    }
    // The comparison is exact, so the slightest movement hands over to the mouse, as does an
    // object without a middle.
    return selected && mouse == restingPlace ? Pointers::Get().MiddleOf(*selected).value_or(mouse) : mouse;
}

} // namespace lumora
