/*
 * Wraps the system's password hashing and OpenSSL's digests, AES and random bytes, with binary
 * data carried in strings. Failures take two ways: what should work for any input throws through
 * Must, while input that may be malformed, such as Base64 text or encrypted data, gives an empty
 * optional.
 */
#include "engine/base/Digests.h"

#include <crypt.h>
#include <fmt/format.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

#include <memory>
#include <stdexcept>

namespace lumora {

namespace {

const unsigned char* Bytes(std::string_view data) { return reinterpret_cast<const unsigned char*>(data.data()); }
unsigned char* Bytes(std::string& data) { return reinterpret_cast<unsigned char*>(data.data()); }

void Must(bool done, const char* what) {
    if (!done) throw std::runtime_error(fmt::format("{} failed", what));
}

std::string Hexadecimal(const unsigned char* digest, unsigned length) {
    std::string text;
    for (unsigned at = 0; at < length; at++) text += fmt::format("{:02x}", digest[at]);
    return text;
}

std::string Digest(std::string_view data, const EVP_MD* kind) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    Must(EVP_Digest(data.data(), data.size(), digest, &length, kind, nullptr), "the digest");
    return Hexadecimal(digest, length);
}

/// Nothing when the data, the key or the vector don't fit together.
std::optional<std::string> RunAes(bool encrypt, std::string_view data, std::string_view key, std::string_view vector) {
    // The key's length chooses the cipher below: 32 bytes for AES-256, 16 for AES-128. OpenSSL
    // gets only pointers to key and vector and reads as much as the cipher needs, so a shorter one
    // would be read past its end.
    if ((key.size() != 32 && key.size() != 16) || vector.size() != 16) return {};
    auto kind = key.size() == 32 ? EVP_aes_256_cbc() : EVP_aes_128_cbc();
    std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    // Filling adds 1 to 16 bytes when encrypting: 16 bytes become 32, and so do 20. The resize
    // below cuts off what wasn't used.
    std::string result(data.size() + 16, '\0');
    int length = 0, rest = 0;
    // The first failing step ends the chain. When decrypting, the last step also checks the
    // filling, so a wrong key usually shows only there.
    bool done = EVP_CipherInit_ex(cipher.get(), kind, nullptr, Bytes(key), Bytes(vector), encrypt) &&
                EVP_CipherUpdate(cipher.get(), Bytes(result), &length, Bytes(data), int(data.size())) &&
                EVP_CipherFinal_ex(cipher.get(), Bytes(result) + length, &rest);
    if (!done) return {};
    result.resize(size_t(length + rest));
    return result;
}

int Base64Value(char letter) {
    if (letter >= 'A' && letter <= 'Z') return letter - 'A';
    if (letter >= 'a' && letter <= 'z') return letter - 'a' + 26;
    if (letter >= '0' && letter <= '9') return letter - '0' + 52;
    return letter == '+' ? 62 : letter == '/' ? 63 : -1;
}

} // namespace

// A password with a zero byte is refused because c_str() would pass on only the part before it.
bool FitsHash(const std::string& password, const std::string& hash) {
    // A hash without a "$" at its start is of an old kind that anybody can break, or a password in the clear.
    if (!hash.starts_with('$') || password.find('\0') != password.npos) return false;
    // make_unique fills the structure with zeros, which crypt_r needs before its first use, and
    // keeps this large block off the stack.
    auto room = std::make_unique<crypt_data>();
    const char* own = crypt_r(password.c_str(), hash.c_str(), room.get());
    // crypt_r reads the method and salt from the hash itself, so the right password gives the same
    // whole text again.
    return own && own == hash;
}

std::string Sha256(std::string_view data) { return Digest(data, EVP_sha256()); }
std::string Md5(std::string_view data) { return Digest(data, EVP_md5()); }

std::string HmacSha256(std::string_view key, std::string_view data) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    Must(HMAC(EVP_sha256(), key.data(), int(key.size()), Bytes(data), data.size(), digest, &length), "the signature");
    return Hexadecimal(digest, length);
}

std::string ToBase64(std::string_view data) {
    // EVP_EncodeBlock also writes a closing zero byte, hence the + 1, but doesn't count it: 4
    // bytes of data take 9 here and leave 8.
    std::string text((data.size() + 2) / 3 * 4 + 1, '\0');
    text.resize(size_t(EVP_EncodeBlock(Bytes(text), Bytes(data), int(data.size()))));
    return text;
}

std::optional<std::string> FromBase64(std::string_view text) {
    std::string data;
    uint32_t bits = 0;
    size_t letters = 0, filling = 0;
    for (char letter : text) {
        if (letter == ' ' || letter == '\t' || letter == '\r' || letter == '\n') continue;
        int value = letter == '=' ? 0 : Base64Value(letter);
        // After the first "=" only more of them or white space may follow.
        if (value < 0 || (filling > 0 && letter != '=')) return {};
        if (letter == '=') filling++;
        bits = bits << 6 | uint32_t(value);
        // Four letters carry 24 bits, or three bytes: "TWFu" gives "Man". Older groups needn't be
        // cleared, as each cast keeps only eight bits.
        if (++letters % 4 == 0) data += {char(bits >> 16), char(bits >> 8), char(bits)};
    }
    if (letters % 4 != 0 || filling > 2) return {};
    // Each "=" stood for a byte that isn't there: "TWE=" first gives three bytes and keeps two,
    // "Ma". At most two are cut, and a group always gave three, so the size can't go below zero.
    data.resize(data.size() - filling);
    return data;
}

std::string EncryptAes(std::string_view data, std::string_view key, std::string_view vector) {
    auto result = RunAes(true, data, key, vector);
    Must(result.has_value(), "the encryption");
    return *result;
}

std::optional<std::string> DecryptAes(std::string_view data, std::string_view key, std::string_view vector) {
    return RunAes(false, data, key, vector);
}

std::string RandomBytes(size_t count) {
    std::string bytes(count, '\0');
    Must(RAND_bytes(Bytes(bytes), int(count)) == 1, "the random generator");
    return bytes;
}

} // namespace lumora
