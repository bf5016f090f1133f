#include "foundation/storage/ConsentFileStore.h"

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "foundation/storage/StorageManager.h"

#include <fmt/chrono.h>
#include <nlohmann/json.hpp>

namespace lumora {

namespace {

/// The key for a decision that could not be written to the file: without it, an older consent in the file would win
/// over a withdrawal.
constexpr std::string_view unsavedKey = "UnsavedConsent";

Path File() {
    bool hasAppState = !StorageManager::appStatePath.empty();
    return Path(hasAppState ? StorageManager::appStatePath : StorageManager::persistentDataPath) /
           ConsentFileStore::FileName;
}

/// "2026-01-31T12:00:00.1234567Z"
std::string UtcNow() {
    auto ticks = std::chrono::duration_cast<std::chrono::nanoseconds>(Time::Wall().time_since_epoch()).count() / 100;
    return fmt::format("{:%Y-%m-%dT%H:%M:%S}.{:07}Z", fmt::gmtime(std::time_t(ticks / 10000000)), ticks % 10000000);
}

} // namespace

std::optional<ConsentFileStore::ConsentRecord> ConsentFileStore::TryLoad() {
    auto text = KeyValueStore::Get().GetText(unsavedKey);
    std::string error;
    if (!text && std::filesystem::exists(File())) text = ReadFile(File(), &error);
    auto json = text ? ParseJson(*text, &error) : std::nullopt;
    if (!json || !json->is_object()) {
        if (!error.empty())
            Log::Error("[ConsentFileStore TryLoad] Could not read consent from '{}': {}", File().string(), error);
        return {};
    }
    ConsentRecord record;
    Fill(*json, "granted", record.granted);
    Fill(*json, "policyVersion", record.policyVersion);
    Fill(*json, "timestampUtc", record.timestampUtc);
    return record;
}

bool ConsentFileStore::Save(bool granted, int policyVersion) {
    Json json{{"granted", granted}, {"policyVersion", policyVersion}, {"timestampUtc", UtcNow()}};
    std::string error;
    if (!WriteFile(File(), json.dump(), &error)) {
        Log::Error("[ConsentFileStore Save] Could not write consent to '{}': {}", File().string(), error);
        KeyValueStore::Get().SetText(unsavedKey, json.dump());
        return false;
    }
    KeyValueStore::Get().Remove(unsavedKey);
    Log::Info("[ConsentFileStore Save] Consent saved: granted={} policyVersion={}", granted ? "True" : "False",
              policyVersion);
    return true;
}

} // namespace lumora
