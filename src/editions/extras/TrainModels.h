#pragma once

#include "engine/scene/Object.h"

#include <vector>

namespace lumora {

// A garden railway: its locomotive is 1.1 metres long.

/// Metres from the middle of one vehicle to the next.
inline constexpr float carSpacing = 1.15f;

Object& BuildLocomotive(Object& parent);
/// Each number has a colour of its own.
Object& BuildCar(Object& parent, int number);
/// Rails along a closed way, on sleepers and gravel.
Object& BuildRails(Object& parent, const std::vector<glm::vec3>& way);

} // namespace lumora
