/*
 * Turns a pointer event into a place in a rectangle's plane, straight from the pointer's position
 * on screen canvases and by meeting its ray with the plane z = 0 elsewhere. FractionIn builds on
 * that place.
 */
#include "engine/ui/PointerPlace.h"

#include "engine/graphics/Collider.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"

namespace lumora {

std::optional<glm::vec2> PlaceIn(const Rectangle& rectangle, const PointerEvent& event) {
    const Object& object = rectangle.GetObject();
    Canvas* canvas = Canvas::Of(object);
    // On canvases over the screen, places in the world count pixels.
    if (canvas && canvas->Outermost().GetKind() == Canvas::Kind::Screen)
        return glm::vec2(object.ToLocal({event.position, 0}));

    glm::vec3 from = object.ToLocal(event.ray.origin);
    glm::vec3 direction = object.ToLocal(event.ray.origin + event.ray.direction) - from;
    float way = -from.z / direction.z;
    // A ray along the plane divides by zero and gives no finite way; a negative way means that the
    // plane lies behind the pointer.
    if (!std::isfinite(way) || way < 0) return {};
    return glm::vec2(from + direction * way);
}

std::optional<glm::vec2> FractionIn(const Rectangle& rectangle, const PointerEvent& event) {
    auto place = PlaceIn(rectangle, event);
    Rect local = rectangle.Local();
    // A rectangle without width or height has no fractions.
    if (!place || local.size.x <= 0 || local.size.y <= 0) return {};
    return glm::clamp((*place - local.min) / local.size, 0.0f, 1.0f);
}

void GiveShape(Object& object) {
    if (!object.GetBelow<Collider>(true) && !object.GetBelow<Graphic>(true)) object.Add<BoxCollider>();
}

} // namespace lumora
