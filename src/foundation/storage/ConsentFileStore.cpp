#include "foundation/storage/ConsentFileStore.h"

#include "engine/base/Clock.h"
#include "engine/base/Digests.h"
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/System.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/StorageManager.h"

#include <fmt/chrono.h>
#include <nlohmann/json.hpp>

namespace lumora {

namespace {

/// The record's key in the edition's store. Earlier versions kept only a decision there that could not be written to
/// the file.
constexpr std::string_view storeKey = "UnsavedConsent";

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

void TellUnread(std::string_view reason) {
    Log::Error("[ConsentFileStore TryLoad] Could not read consent from '{}': {}", File().string(), reason);
}

/// This edition's decision on this device, if it is among the records in a text.
std::optional<Json> FindOwn(const std::string& text) {
    std::string error;
    auto json = ReadObject(text, error);
    if (!json) {
        TellUnread(error);
        return {};
    }
    auto records = RecordsIn(std::move(*json));
    auto own = std::ranges::find_if(records, IsOwn);
    return own == records.end() ? std::nullopt : std::optional(std::move(*own));
}

std::optional<Json> FindInStore() {
    auto text = KeyValueStore::Get().GetText(storeKey);
    return text ? FindOwn(*text) : std::nullopt;
}

std::optional<Json> FindInFile() {
    if (!std::filesystem::exists(File())) return {};
    Failure unread;
    auto text = ReadFile(File(), &unread);
    if (!text) TellUnread(unread.ForLog());
    return text ? FindOwn(*text) : std::nullopt;
}

std::string TimeOf(const Json& record) {
    std::string time;
    Fill(record, "timestampUtc", time);
    return time;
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

/// Keeps the record in both places. False when the file could not be written.
bool Keep(const Json& record) {
    KeyValueStore::Get().SetText(storeKey, WriteJson(record));
    Failure error;
    if (WriteFile(File(), WithOthers(record), &error)) return true;
    Log::Error("[ConsentFileStore Save] Could not write consent to '{}': {}", File().string(), error);
    return false;
}

} // namespace

std::optional<ConsentFileStore::ConsentRecord> ConsentFileStore::TryLoad() {
    auto inStore = FindInStore(), inFile = FindInFile();
    // Earlier versions noted a withdrawal only in the folder that was then the one for tours, and as a preference.
    if (inFile && !inStore && KeyValueStore::Get().GetInteger(preferences.consentDataStorage.name) == 0)
        (*inFile)["granted"] = false;
    auto newest = inFile && (!inStore || TimeOf(*inFile) > TimeOf(*inStore)) ? inFile : inStore;
    if (!newest) return {};
    if (!newest->contains("appName")) (*newest)["appName"] = AppInfo::appName;
    if (newest != inStore || newest != inFile) Keep(*newest);
    ConsentRecord record;
    Fill(*newest, "granted", record.granted);
    Fill(*newest, "policyVersion", record.policyVersion);
    Fill(*newest, "timestampUtc", record.timestampUtc);
    Fill(*newest, "edition", record.edition);
    Fill(*newest, "appName", record.appName);
    return record;
}

bool ConsentFileStore::Save(bool granted, int policyVersion) {
    auto last = TryLoad();
    Json record{{"granted", granted},
                {"policyVersion", policyVersion},
                // The clock may have been set back since the last decision.
                {"timestampUtc", std::max(UtcNow(), last ? last->timestampUtc : "")},
                {"edition", Customization::Get().Name()},
                {"device", ThisDevice()},
                {"appName", last ? last->appName : AppInfo::appName}};
    if (!Keep(record)) return false;
    Log::Info("[ConsentFileStore Save] Consent saved: granted={} policyVersion={}", granted ? "True" : "False",
              policyVersion);
    return true;
}

} // namespace lumora
