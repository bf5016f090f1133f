#pragma once

#include "engine/base/Maths.h"

#include <optional>
#include <string_view>

/// The earth as a square, as tile servers divide it: 0,0 is the north-west, 1,1 the south-east.
namespace lumora::WebMercator {

/// In degrees. The poles lie on the square's edges.
glm::dvec2 Project(double latitude, double longitude);
/// Empty unless both texts are numbers.
std::optional<glm::dvec2> Read(std::string_view latitude, std::string_view longitude);

} // namespace lumora::WebMercator
