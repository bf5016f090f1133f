#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Base64 of a new random vector and the text, enciphered with AES-256 under the pass phrase's digest.
std::string AESEncrypt(std::string_view text, std::string_view passPhrase);
/// Nothing when it is damaged, and nearly always when the pass phrase is another one.
std::optional<std::string> AESDecrypt(std::string_view cipherText, std::string_view passPhrase);

/// The bytes that these digits stand for; nothing when one is none, or has no partner.
std::optional<std::string> FromHexadecimal(std::string_view digits);

/// The bytes that the edition's `encKey` or `encIV` stand for: each combined with the next one of its `encMask`.
std::string CryptoValidation(std::string_view keyText);

} // namespace lumora
