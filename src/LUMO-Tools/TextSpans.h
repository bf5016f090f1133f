#pragma once

#include "engine/base/Maths.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

// For JSON that authors write into titles and descriptions.

/// The outermost spans from `open` to its `close`, both included. Brackets in double quotes within them don't count.
std::vector<std::string> GetTextInBalancedChars(std::string_view text, char open = '{', char close = '}');
/// Line feeds within double quotes become "\n", as JSON wants them.
std::string ReplaceNewlinesInQuotes(std::string_view text);

/// "(0.5, 1)"; anything else is 0, 0.
glm::vec2 ParseVector2(std::string_view text);

} // namespace lumora
