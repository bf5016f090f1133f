#pragma once

#include "engine/ui/PointerPlace.h"

namespace lumora {

/// Lets its object be dragged about, at the distance at which it stands.
class MouseMover : public Component, public PointerDrag {
public:
    void Start() override { GiveShape(GetObject()); }
    void OnBeginDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;

private:
    float distance = 0;
    /// The way from the held point to the object's place.
    glm::vec3 grip{0};
};

} // namespace lumora
