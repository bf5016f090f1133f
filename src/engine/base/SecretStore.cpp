/*
 * Keeps secrets by name in the desktop's keyring and falls back to a JSON file when the keyring is
 * closed or has failed. One mutex guards every public call, and the prefix plus the name forms the
 * key for both stores. An entry in the file outranks the keyring, so a write that reaches the
 * keyring must also drop the file's entry for that key. A removal that can't reach the keyring
 * leaves a null in the file, which hides the older value there.
 */
#include "engine/base/SecretStore.h"

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"

#include <libsecret/secret.h>
#include <nlohmann/json.hpp>

#include <memory>
#include <mutex>

namespace lumora {

namespace {

/// The desktop's keyring, used only as far as it answers without asking the user: a prompt would freeze the picture.
class Keyring {
public:
    static std::optional<std::string> Get(const std::string& key) {
        if (!IsOpen()) return {};
        GError* problem = nullptr;
        std::unique_ptr<gchar, decltype(&secret_password_free)> value(
            secret_password_lookup_sync(&schema, nullptr, &problem, "key", key.c_str(), nullptr), secret_password_free);
        // Failed comes first because it also frees the error. A null value without an error only
        // means that the keyring has no such key, so the keyring stays in use.
        if (Failed(problem) || !value) return {};
        return value.get();
    }

    static bool Set(const std::string& key, const std::string& value) {
        if (!IsOpen()) return false;
        GError* problem = nullptr;
        std::string label = "Lumora: " + key;
        secret_password_store_sync(&schema, SECRET_COLLECTION_DEFAULT, label.c_str(), value.c_str(), nullptr, &problem,
                                   "key", key.c_str(), nullptr);
        return !Failed(problem);
    }

    static bool Remove(const std::string& key) {
        if (!IsOpen()) return false;
        GError* problem = nullptr;
        secret_password_clear_sync(&schema, nullptr, &problem, "key", key.c_str(), nullptr);
        // The call itself returns false when nothing matched, so only the error counts here:
        // removing an absent key is a success.
        return !Failed(problem);
    }

    // Cleared by the first failure and by UseFileOnly(true). UseFileOnly(false) therefore also
    // gives a failed keyring another try.
    static inline bool allowed = true;

private:
    // Asked anew before each operation, as the user may lock or unlock the keyring during the run.
    // A locked keyring gives false but leaves `allowed` on, unlike an error.
    static bool IsOpen() {
        if (!allowed) return false;
        GError* problem = nullptr;
        SecretService* service = secret_service_get_sync(SECRET_SERVICE_NONE, nullptr, &problem);
        if (Failed(problem)) return false;
        SecretCollection* collection = secret_collection_for_alias_sync(service, SECRET_COLLECTION_DEFAULT,
                                                                        SECRET_COLLECTION_NONE, nullptr, &problem);
        bool open = !Failed(problem) && collection && !secret_collection_get_locked(collection);
        // The collection is null when there is no default one, which g_clear_object accepts and
        // g_object_unref would not.
        g_clear_object(&collection);
        g_object_unref(service);
        return open;
    }

    /// A keyring that has failed is left alone for the rest of the run, as each failure may take long.
    static bool Failed(GError* problem) {
        if (!problem) return false;
        Log::Info("[SecretStore] no keyring, so secrets are kept in a file: {}", problem->message);
        g_error_free(problem);
        allowed = false;
        return true;
    }

    // The attribute name must match the "key" passed in the calls above, as items are found by it
    // and not by their label.
    static constexpr SecretSchema schema = {
        "lumora.Secret", SECRET_SCHEMA_NONE, {{"key", SECRET_SCHEMA_ATTRIBUTE_STRING}}};
};

std::mutex mutex;
std::string keyPrefix;

Path StoreFile() { return Folders::Data() / "secrets.json"; }

/// Values that were set while the keyring was closed, and null for those that were removed: both are newer than the
/// keyring's.
Json ReadEntries() {
    std::error_code problem;
    if (!std::filesystem::exists(StoreFile(), problem)) return Json::object();
    Failure unread;
    std::string error;
    auto content = ReadFile(StoreFile(), &unread);
    auto entries = content ? ParseJson(*content, &error) : std::nullopt;
    if (entries && entries->is_object()) return *entries;
    Log::Error("[SecretStore] the stored secrets can't be read and are put aside: {}{}", unread, error);
    // The next write would otherwise replace the damaged file, and its content would be lost.
    std::filesystem::rename(StoreFile(), StoreFile() += ".damaged", problem);
    return Json::object();
}

bool WriteEntries(const Json& entries) {
    Failure error;
    bool written = WriteFile(StoreFile(), WriteJson(entries, true), &error, FileAccess::OwnerOnly);
    if (!written) Log::Error("[SecretStore] {}", error);
    return written;
}

bool WriteEntry(std::string_view key, const Json& value) {
    Json entries = ReadEntries();
    entries[std::string(key)] = value;
    return WriteEntries(entries);
}

// True without writing when the file has no entry for the key, so a working keyring costs no file
// write.
bool DropEntry(std::string_view key) {
    Json entries = ReadEntries();
    return entries.erase(std::string(key)) == 0 || WriteEntries(entries);
}

} // namespace

std::optional<std::string> SecretStore::Get(std::string_view name) {
    std::lock_guard lock(mutex);
    std::string key = keyPrefix + std::string(name);
    Json entries = ReadEntries();
    // A null entry ends the search with no value; asking the keyring would bring back a secret
    // that was removed.
    if (auto entry = entries.find(key); entry != entries.end())
        return entry->is_string() ? std::optional(entry->get<std::string>()) : std::nullopt;
    return Keyring::Get(key);
}

bool SecretStore::Set(std::string_view name, std::string_view value) {
    std::lock_guard lock(mutex);
    std::string key = keyPrefix + std::string(name);
    // The keyring goes first: if the old file entry were dropped before a failed store, WriteEntry
    // would have to restore it. Once the keyring holds the new value, a leftover entry would hide
    // it from Get.
    return Keyring::Set(key, std::string(value)) ? DropEntry(key) : WriteEntry(key, value);
}

void SecretStore::Remove(std::string_view name) {
    std::lock_guard lock(mutex);
    std::string key = keyPrefix + std::string(name);
    if (Keyring::Remove(key))
        DropEntry(key);
    else
        WriteEntry(key, nullptr);
}

void SecretStore::UsePrefix(std::string prefix) {
    std::lock_guard lock(mutex);
    keyPrefix = std::move(prefix);
}

void SecretStore::UseFileOnly(bool on) {
    std::lock_guard lock(mutex);
    Keyring::allowed = !on;
}

} // namespace lumora
