#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/xr/HeadsetState.h"

namespace lumora {

/// Points from its object's place straight ahead: a controller, a hand, the head, or somebody else's laser. What lies
/// in its way answers while it is active and enabled. A line on the same object is its laser, and ends where it ends.
class PointerRay : public Component {
public:
    /// The pointer's number; see PointerId.
    explicit PointerRay(int pointer) : pointer(pointer) {}
    void OnEnable() override;
    void OnDisable() override;
    void LateUpdate() override;

    /// Puts its object where a device points from, in the room.
    void Aim(const Pose& device);
    /// Where it begins, from there: for devices that point askew.
    Pose origin;
    /// To be called each frame before the pointers' own step. What is held down when it appears counts from the next
    /// press on.
    void Point(bool pressed);
    /// Where it ends: at what it meets, else in the air.
    glm::vec3 End() const;
    float Length() const;
    /// In the air, metres.
    float freeLength = 4;

    const int pointer;

private:
    bool wasReleased = false;
};

} // namespace lumora
