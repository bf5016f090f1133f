#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Base64 of a new random vector and the text, enciphered with AES-256 under the pass phrase's digest.
std::string AESEncrypt(std::string_view text, std::string_view passPhrase);
/// Empty when the text is damaged, and nearly always when the pass phrase is wrong.
std::optional<std::string> AESDecrypt(std::string_view cipherText, std::string_view passPhrase);

/// The bytes for these digits; none when a digit is invalid or their number is odd.
std::optional<std::string> FromHexadecimal(std::string_view digits);

/// The bytes of the edition's `encKey` or `encIV`: a byte of the key combined with the next one of `encMask`.
std::string CryptoValidation(std::string_view keyText);

} // namespace lumora
