#pragma once

#include "engine/scene/Object.h"

#include <vector>

namespace lumora {

// The models of a garden railway. The locomotive is 1.1 metres long.

/// Metres from the middle of one vehicle to the middle of the next.
inline constexpr float carSpacing = 1.15f;

Object& BuildLocomotive(Object& parent);
/// The car's colour depends on its number.
Object& BuildCar(Object& parent, int number);
/// Rails along a closed path, with sleepers and gravel.
Object& BuildRails(Object& parent, const std::vector<glm::vec3>& way);

} // namespace lumora
