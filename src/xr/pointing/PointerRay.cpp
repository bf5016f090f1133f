/*
 * Makes a pointer's ray from the object's pose, bends it towards a small button nearby, and hands
 * it to the shared pointers. Point reads the pose that Aim sets, so Aim comes first in a frame.
 * Length and End take the hit back from the pointers.
 */
#include "xr/pointing/PointerRay.h"

#include "engine/pointers/Pointers.h"
#include "xr/pointing/NearButton.h"

#include <glm/gtx/quaternion.hpp>

namespace lumora {

void PointerRay::OnEnable() { wasReleased = false; }

void PointerRay::OnDisable() {
    if (Pointers::Exists()) Pointers::Get().RemoveRay(pointer);
}

void PointerRay::Aim(const Pose& device) {
    GetObject().SetLocalPosition(device.position + device.rotation * origin.position);
    GetObject().SetLocalRotation(device.rotation * origin.rotation);
}

void PointerRay::Point(bool pressed) {
    if (!ActiveAndEnabled()) return;
    // Stays false while a button is held from before, so the press is withheld until one call
    // comes without it.
    wasReleased |= !pressed;
    Object& object = GetObject();
    Ray ray{object.Position(), object.Forward()};
    // What is pressed stays under the ray until it has been let go, and is dragged as the hand moves.
    if (!std::exchange(wasPressed, pressed) && !pressed)
        toButton = glm::rotation(ray.direction, TowardsNearButton(ray, pointer));
    // In the frame of the release the turn is still the old one, so letting go hits the same
    // button as pressing.
    ray.direction = toButton * ray.direction;
    Pointers::Get().SetRay(pointer, ray, pressed && wasReleased, &object);
}

float PointerRay::Length() const {
    auto hit = Pointers::Get().Under(pointer);
    return hit ? hit->distance : freeLength;
}

glm::vec3 PointerRay::End() const { return GetObject().Position() + GetObject().Forward() * Length(); }

void PointerRay::LateUpdate() {
    auto* laser = Get<LineRenderer>();
    glm::vec3 end(0, 0, Length());
    if (laser && (laser->Points().empty() || laser->Points().back() != end)) laser->SetPoints({glm::vec3(0), end});
}

} // namespace lumora
