#pragma once

#include "skin/elements/SkinElement.h"

#include <pugixml.hpp>

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

// Readers for the values of actions and logic blocks.

/// The fallback is used for anything but a finite number.
float NumberOr(std::string_view text, float fallback);
/// "10/20", without blanks around the parts. Within parentheses a "/" divides.
std::vector<std::string> SplitParts(std::string_view text);
/// Reads the children "…time", "…delay" and "…timingfunction" whose names begin with `prefix`.
Transition ReadTransition(const pugi::xml_node& node, const std::string& prefix);

} // namespace lumora
