#pragma once

#include "engine/base/Files.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>

struct sqlite3;

namespace lumora {

/// Texts, whole numbers and floats by key, kept over runs. What was set is there even after a power cut.
class KeyValueStore {
public:
    /// The program's own store, in its data folder.
    static KeyValueStore& Get();
    /// Opens `file`, or starts a new one; a damaged one is put aside under another name and the log says so.
    explicit KeyValueStore(const Path& file);
    ~KeyValueStore();

    std::optional<std::string> GetText(std::string_view key) const;
    std::optional<int> GetInteger(std::string_view key) const;
    std::optional<float> GetFloat(std::string_view key) const;
    bool Has(std::string_view key) const;

    /// False when it could not be stored; the log has the reason, never the value.
    bool SetText(std::string_view key, std::string_view value);
    bool SetInteger(std::string_view key, int value);
    bool SetFloat(std::string_view key, float value);
    void Remove(std::string_view key);

    /// Closes the program's own store, so that the next Get opens it anew.
    static void Close();

private:
    bool Store(std::string_view key, int type, std::string_view text, double number);
    sqlite3* database = nullptr;
};

/// Passwords and tokens: in the desktop's keyring where there is one, else in a file that only the user can read.
class SecretStore {
public:
    static std::optional<std::string> Get(std::string_view key);
    static bool Set(std::string_view key, std::string_view value);
    static void Remove(std::string_view key);
    /// Tests keep away from the user's keyring.
    static void UseFileOnly(bool on);
};

} // namespace lumora
