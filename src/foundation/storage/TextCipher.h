#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// The bytes for these digits; none when a digit is invalid or their number is odd.
std::optional<std::string> FromHexadecimal(std::string_view digits);

/// The bytes of the edition's `encKey` or `encIV`: a byte of the key combined with the next one of `encMask`.
std::string CryptoValidation(std::string_view keyText);

} // namespace lumora
