/*
 * Measures depth and grip once as a drag begins, then reuses both for every later pointer
 * position.
 */
#include "xr/pointing/MouseMover.h"

namespace lumora {

void MouseMover::OnBeginDrag(PointerEvent& event) {
    Camera* camera = Camera::Main();
    if (!camera) return;
    glm::vec3 place = GetObject().Position();
    distance = camera->WorldToScreen(place).z;
    // Without the grip, the object's middle would jump to the pointer.
    grip = place - camera->ScreenToWorld(event.pressPosition, distance);
}

void MouseMover::OnDrag(PointerEvent& event) {
    if (Camera* camera = Camera::Main())
        GetObject().SetPosition(camera->ScreenToWorld(event.position, distance) + grip);
}

} // namespace lumora
