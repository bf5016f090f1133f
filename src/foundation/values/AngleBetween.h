#pragma once

#include "engine/base/Maths.h"

namespace lumora {

/// Degrees between two directions; 0 when one of them has no length.
float AngleBetween(glm::vec3 a, glm::vec3 b);
/// Degrees by which one rotation has to turn to become the other.
float AngleBetween(const glm::quat& a, const glm::quat& b);

} // namespace lumora
