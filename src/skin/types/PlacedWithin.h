#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// From an object's own units to those of one above it. Unlike the way through the world, it holds while all of them
/// are scaled to nothing.
glm::mat4 PlacedWithin(const Object& object, const Object& ancestor);

/// The upright box around a rectangle that is placed so.
Rect BoundsOf(const Rect& rectangle, const glm::mat4& placed);

} // namespace lumora
