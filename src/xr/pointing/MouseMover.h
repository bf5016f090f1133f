#pragma once

#include "engine/pointers/Pointer.h"

namespace lumora {

/// Lets its object be dragged about, at the distance at which it stands. Needs a collider on the object or below.
class MouseMover : public Component, public PointerDrag {
public:
    void OnBeginDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;

private:
    float distance = 0;
    /// The way from the held point to the object's place.
    glm::vec3 grip{0};
};

} // namespace lumora
