#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Passwords and tokens: in the desktop's keyring where there is an open one, else in a file that only the user can
/// read. No log line shows a value. Any thread.
class SecretStore {
public:
    static std::optional<std::string> Get(std::string_view key);
    /// False, with a line in the log, when the secret could not be kept.
    static bool Set(std::string_view key, std::string_view value);
    static void Remove(std::string_view key);
    /// Puts this prefix before all keys from now on: each edition has secrets of its own.
    static void UsePrefix(std::string prefix);
    /// On: only the file is used, so that tests keep away from the user's keyring.
    static void UseFileOnly(bool on);
};

} // namespace lumora
