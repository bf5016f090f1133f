#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

// Digests as lower-case hexadecimal text.
std::string Sha256(std::string_view data);
std::string Md5(std::string_view data);
std::string HmacSha256(std::string_view key, std::string_view data);

/// Whether the password fits this salted hash: "$6$..." as `openssl passwd -6` makes them, or another kind that the
/// system knows. Slow on purpose: call it on a worker.
bool FitsHash(const std::string& password, const std::string& hash);

std::string ToBase64(std::string_view data);
std::optional<std::string> FromBase64(std::string_view text);

/// AES in CBC mode with PKCS#7 filling: a key of 32 or 16 bytes, an initialisation vector of 16.
std::string EncryptAes(std::string_view data, std::string_view key, std::string_view vector);
std::optional<std::string> DecryptAes(std::string_view data, std::string_view key, std::string_view vector);
std::string RandomBytes(size_t count);

} // namespace lumora
