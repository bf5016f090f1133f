#include "foundation/storage/TextCipher.h"

#include "engine/base/Digests.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"

#include <charconv>

namespace lumora {

std::optional<std::string> FromHexadecimal(std::string_view digits) {
    if (digits.size() % 2) return {};
    std::string bytes;
    for (size_t at = 0; at < digits.size(); at += 2) {
        unsigned char byte = 0;
        const char *first = digits.data() + at, *last = first + 2;
        if (std::from_chars(first, last, byte, 16).ptr != last) return {};
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

std::string CryptoValidation(std::string_view keyText) {
    std::string key(keyText), mask = FromHexadecimal(Customization::Get().appSettings.encMask).value_or("");
    for (size_t i = 0; i < key.size() && !mask.empty(); i++) key[i] ^= mask[i % mask.size()];
    return key;
}

} // namespace lumora
