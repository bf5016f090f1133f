#pragma once

#include "engine/base/Maths.h"

#include <string_view>

namespace lumora {

/// The colour that an author named: "red", "red,128" (with opacity), "maincolor", "rgba(255,128,0,0.5)",
/// "255/128/0/64", "#FF8000", "FF800080", "FF8000,64" or an HTML name. Some names have colours of our own: "cyan" is
/// the blue of the interface. Without a text it is black; what can't be read is white, and the log says so.
Colour GetColorFromString(std::string_view text);

} // namespace lumora
