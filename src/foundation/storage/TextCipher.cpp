/*
 * Turns text into Base64 of a random vector followed by the AES output, and back again. Both
 * directions derive the same key from the pass phrase, and the decoder relies on the vector
 * standing in front of the cipher text. The reader of hexadecimal digits serves the key as well as
 * the mask that CryptoValidation applies by XOR.
 */
#include "foundation/storage/TextCipher.h"

#include "engine/base/Digests.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"

#include <charconv>

namespace lumora {

namespace {

constexpr size_t vectorSize = 16;

// The 64 digits of a SHA-256 digest become the 32 bytes that an AES-256 key needs.
std::string CreateEncryptionKey(std::string_view passPhrase) { return FromHexadecimal(Sha256(passPhrase)).value(); }

} // namespace

std::string AESEncrypt(std::string_view text, std::string_view passPhrase) {
    std::string vector = RandomBytes(vectorSize);
    return ToBase64(vector + EncryptAes(text, CreateEncryptionKey(passPhrase), vector));
}

std::optional<std::string> AESDecrypt(std::string_view cipherText, std::string_view passPhrase) {
    auto bytes = FromBase64(cipherText);
    if (!bytes || bytes->size() < vectorSize) return {};
    auto text = DecryptAes(bytes->substr(vectorSize), CreateEncryptionKey(passPhrase), bytes->substr(0, vectorSize));
    return text ? std::optional(std::string(WithoutBom(*text))) : std::nullopt;
}

std::optional<std::string> FromHexadecimal(std::string_view digits) {
    if (digits.size() % 2) return {};
    std::string bytes;
    for (size_t at = 0; at < digits.size(); at += 2) {
        unsigned char byte = 0;
        const char *first = digits.data() + at, *last = first + 2;
        // Parsing stops at the first character that is no digit: "4g" ends one short of `last`,
        // and the whole text is refused.
        if (std::from_chars(first, last, byte, 16).ptr != last) return {};
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

std::string CryptoValidation(std::string_view keyText) {
    std::string key(keyText), mask = FromHexadecimal(Customization::Get().appSettings.encMask).value_or("");
    // A short mask repeats: with two bytes, the third byte of the key meets the first of the mask
    // again.
    for (size_t i = 0; i < key.size() && !mask.empty(); i++) key[i] ^= mask[i % mask.size()];
    return key;
}

} // namespace lumora
