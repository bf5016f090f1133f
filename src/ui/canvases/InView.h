#pragma once

#include "engine/graphics/Camera.h"

namespace lumora {

/// Whether the viewer sees a place in the world, or at least what stands around it.
inline bool IsInView(glm::vec3 place) {
    constexpr float beyondEdge = 0.1f;
    const Camera* camera = Camera::Main();
    if (!camera) return true;
    glm::vec3 seen = camera->WorldToScreen(place);
    glm::vec2 size = camera->PixelSize(), margin = beyondEdge * size;
    return seen.z > 0 && Rect{-margin, size + 2.0f * margin}.Contains(glm::vec2(seen));
}

/// The same for what an object holds ahead of it, as it holds an opened medium.
inline bool IsAheadInView(const Object& object) { return IsInView(object.ToWorld({0, 0, 1})); }

/// Turns the object to where the viewer looks, unless what it holds ahead is seen already.
inline void ComeIntoView(Object& object, bool level) {
    if (IsAheadInView(object)) return;
    glm::vec3 view = EulerAngles(Camera::Main()->GetObject().Rotation());
    object.SetRotation(Euler(level ? 0 : view.x, view.y, 0));
}

} // namespace lumora
