#include "foundation/storage/ConsentFileStore.h"

#include "engine/base/Clock.h"
#include "engine/base/Digests.h"
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/System.h"
#include "foundation/edition/Customization.h"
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

std::optional<Json> ReadObject(const std::string& text, std::string& error) {
    auto json = ParseJson(text, &error);
    return json && json->is_object() ? std::move(json) : std::nullopt;
}

/// A digest, since the file may come to other people.
std::string ThisDevice() { return Sha256(Customization::Get().Name() + "||" + System::DeviceId()); }

/// Whether this edition has asked for it on this device. Earlier versions did not note the device.
bool IsOwn(const Json& record) {
    std::string edition, device = ThisDevice();
    Fill(record, "edition", edition);
    Fill(record, "device", device);
    return edition == Customization::Get().Name() && device == ThisDevice();
}

/// All records: the last one, which is the file's own object, and those that it holds as "others".
std::vector<Json> RecordsIn(Json file) {
    std::vector<Json> records;
    if (const Json* others = FindMember(file, "others"); others && others->is_array())
        for (const Json& each : *others)
            if (each.is_object()) records.push_back(each);
    file.erase("others");
    records.insert(records.begin(), std::move(file));
    return records;
}

/// The record with those of other editions and devices that the file has now.
std::string WithOthers(Json record) {
    std::string unread;
    auto file = std::filesystem::exists(File()) ? ReadObject(ReadFile(File()).value_or(""), unread) : std::nullopt;
    Json others = Json::array();
    if (file)
        for (Json& each : RecordsIn(std::move(*file)))
            if (each.contains("edition") && !IsOwn(each)) others.push_back(std::move(each));
    if (!others.empty()) record["others"] = std::move(others);
    return WriteJson(record);
}

} // namespace

std::optional<ConsentFileStore::ConsentRecord> ConsentFileStore::TryLoad() {
    auto text = KeyValueStore::Get().GetText(unsavedKey);
    Failure unread;
    std::string error;
    if (!text && std::filesystem::exists(File())) text = ReadFile(File(), &unread);
    auto file = text ? ReadObject(*text, error) : std::nullopt;
    if (!file) {
        if (unread || !error.empty())
            Log::Error("[ConsentFileStore TryLoad] Could not read consent from '{}': {}{}", File().string(), unread,
                       error);
        return {};
    }
    ConsentRecord record;
    for (const Json& each : RecordsIn(std::move(*file))) {
        if (!IsOwn(each)) continue;
        Fill(each, "granted", record.granted);
        Fill(each, "policyVersion", record.policyVersion);
        Fill(each, "timestampUtc", record.timestampUtc);
        Fill(each, "edition", record.edition);
        break;
    }
    return record;
}

bool ConsentFileStore::Save(bool granted, int policyVersion) {
    Json record{{"granted", granted},
                {"policyVersion", policyVersion},
                {"timestampUtc", UtcNow()},
                {"edition", Customization::Get().Name()},
                {"device", ThisDevice()}};
    Failure error;
    if (!WriteFile(File(), WithOthers(record), &error)) {
        Log::Error("[ConsentFileStore Save] Could not write consent to '{}': {}", File().string(), error);
        KeyValueStore::Get().SetText(unsavedKey, WriteJson(record));
        return false;
    }
    KeyValueStore::Get().Remove(unsavedKey);
    Log::Info("[ConsentFileStore Save] Consent saved: granted={} policyVersion={}", granted ? "True" : "False",
              policyVersion);
    return true;
}

} // namespace lumora
