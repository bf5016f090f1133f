#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Rectangle.h"

#include <optional>

namespace lumora {

/// Where a pointer is in the plane of a rectangle, in its units, around its pivot; also outside its edges. None when
/// the pointer looks past the plane.
std::optional<glm::vec2> PlaceIn(const Rectangle& rectangle, const PointerEvent& event);

/// The same from 0 to 1, kept within the edges.
std::optional<glm::vec2> FractionIn(const Rectangle& rectangle, const PointerEvent& event);

} // namespace lumora
