#pragma once

#include <string_view>

namespace lumora {

/// Whether a text is a value of the preference with this name, whose first letter is its type: "1", "0", "true" or
/// "false", or a number. Otherwise the log says that it is left out. Tours' tags take every text.
bool IsValueOf(std::string_view preference, std::string_view text);

} // namespace lumora
