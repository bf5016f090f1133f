#pragma once

#include <string>

namespace lumora {

/// A number for people, with this many digits behind the decimal mark of the user's language: "2.0", "2,0".
std::string ReadableNumber(double value, int digits);

} // namespace lumora
