#pragma once

#include "skin/elements/SkinElement.h"

#include <pugixml.hpp>

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

// How actions and logic blocks write their values.

/// What is no finite number gives the fallback.
float NumberOr(std::string_view text, float fallback);
/// "10/20", without blanks around the parts. Within parentheses a "/" divides.
std::vector<std::string> SplitParts(std::string_view text);
/// From the children "…time", "…delay" and "…timingfunction" whose names begin so.
Transition ReadTransition(const pugi::xml_node& node, const std::string& prefix);

} // namespace lumora
