#include "foundation/storage/TextCipher.h"

#include "engine/base/Digests.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"

#include <charconv>

namespace lumora {

namespace {

constexpr size_t vectorSize = 16;

std::string FromHexadecimal(std::string_view digits) {
    std::string bytes;
    for (size_t at = 0; at + 1 < digits.size(); at += 2) {
        unsigned char byte = 0;
        std::from_chars(digits.data() + at, digits.data() + at + 2, byte, 16);
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

std::string CreateEncryptionKey(std::string_view passPhrase) { return FromHexadecimal(Sha256(passPhrase)); }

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

std::string CryptoValidation(std::string_view keyText) {
    std::string key(keyText), mask = FromHexadecimal(Customization::Get().appSettings.encMask);
    for (size_t i = 0; i < key.size() && !mask.empty(); i++) key[i] ^= mask[i % mask.size()];
    return key;
}

} // namespace lumora
