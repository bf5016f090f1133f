#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/xr/HeadsetState.h"

namespace lumora {

/// Points from its object's place straight ahead: for a controller, a hand, the head, or another user's laser. While it
/// is active and enabled, the objects in its way answer. A line on the same object is its laser, and ends where the ray
/// ends.
class PointerRay : public Component {
public:
    /// The pointer's number; see PointerId.
    explicit PointerRay(int pointer) : pointer(pointer) {}
    void OnEnable() override;
    void OnDisable() override;
    void LateUpdate() override;

    /// Moves the object to the pose from which a device points, in the room.
    void Aim(const Pose& device);
    /// The ray's start relative to that pose, for devices with a skewed direction.
    Pose origin;
    /// Call this each frame before the pointers' own step. A button that is held when the ray appears counts only from
    /// the next press on.
    void Point(bool pressed);
    /// The end of the ray: at the object that it meets, else in the air.
    glm::vec3 End() const;
    float Length() const;
    /// The length when the ray meets nothing, in metres.
    float freeLength = 4;

    const int pointer;

private:
    /// The turn from the ray to the small button that it counts for.
    glm::quat toButton = glm::identity<glm::quat>();
    bool wasReleased = false, wasPressed = false;
};

} // namespace lumora
