#pragma once

#include "engine/base/Files.h"

#include <optional>
#include <string>
#include <string_view>

struct sqlite3;

namespace lumora {

/// Texts, whole numbers and floats by key, kept over runs. A value that was set survives the program's death at any
/// moment; a power cut can only take back the last seconds. Any thread.
class KeyValueStore {
public:
    /// The program's own store, in its data folder.
    static KeyValueStore& Get();
    /// Opens `file`, or starts a new one; a damaged one is put aside under another name and the log says so.
    explicit KeyValueStore(const Path& file);
    ~KeyValueStore();
    KeyValueStore(const KeyValueStore&) = delete;
    KeyValueStore& operator=(const KeyValueStore&) = delete;

    /// Where the old file stands if it was damaged, and this store is a new one; else empty.
    const Path& DamagedFile() const { return damagedFile; }

    /// Empty when the key is missing or holds another kind of value.
    std::optional<std::string> GetText(std::string_view key) const;
    std::optional<int> GetInteger(std::string_view key) const;
    std::optional<float> GetFloat(std::string_view key) const;
    bool Has(std::string_view key) const;

    /// False when it could not be stored; the log has the reason, never the value.
    bool SetText(std::string_view key, std::string_view value);
    bool SetInteger(std::string_view key, int value);
    bool SetFloat(std::string_view key, float value);
    void Remove(std::string_view key);
    /// Removes each entry whose key begins like this.
    void RemoveAll(std::string_view beginning);

    /// From now on the program's own store lies in this folder below the data folder: each edition has one.
    static void UseFolder(Path below);
    /// Closes the program's own store, so that the next Get opens it anew.
    static void Close();

private:
    /// SQLite's code for what went wrong; 0: nothing.
    int Open(const Path& file);
    sqlite3* database = nullptr;
    Path damagedFile;
};

} // namespace lumora
