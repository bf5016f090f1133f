#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Rectangle.h"

#include <optional>

namespace lumora {

/// Where a pointer is in the plane of a rectangle, in the rectangle's units and seen from its pivot; also outside its
/// edges. None when the pointer looks past the plane.
std::optional<glm::vec2> PlaceIn(const Rectangle& rectangle, const PointerEvent& event);

/// The pointer's place in the rectangle from 0 to 1, kept within the edges.
std::optional<glm::vec2> FractionIn(const Rectangle& rectangle, const PointerEvent& event);

/// Gives an object without any shape a cube of one metre, so that pointers can meet it.
void GiveShape(Object& object);

} // namespace lumora
