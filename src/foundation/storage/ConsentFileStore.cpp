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
#include "foundation/values/TimeTexts.h"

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

/// "2026-01-31T12:00:00.1234567Z", which is later than the last decision even if the clock has been set back since.
std::string UtcNowAfter(const std::string& last) {
    WallTime now = Time::Wall();
    if (auto before = ReadIsoTime(last)) now = std::max(now, *before + std::chrono::milliseconds(1));
    auto ticks = std::chrono::duration_cast<std::chrono::nanoseconds>(now.time_since_epoch()).count() / 100;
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

bool IsInFileLast(const Json& inFile, const Json& inStore) {
    // Earlier versions kept a decision in the store only when it could not follow an older one into the file.
    if (!inStore.contains("appName")) return false;
    std::string time, timeInStore;
    Fill(inFile, "timestampUtc", time);
    Fill(inStore, "timestampUtc", timeInStore);
    return time > timeInStore;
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

/// Keeps the record in both places. Fails when the file could not be written.
Failure Keep(const Json& record) {
    KeyValueStore::Get().SetText(storeKey, WriteJson(record));
    Failure error;
    WriteFile(File(), WithOthers(record), &error);
    return error;
}

} // namespace

std::optional<ConsentFileStore::ConsentRecord> ConsentFileStore::TryLoad() {
    auto inStore = FindInStore(), inFile = FindInFile();
    // Earlier versions noted a withdrawal only in the folder that was then the one for tours, and as a preference.
    if (inFile && !inStore && KeyValueStore::Get().GetInteger(preferences.consentDataStorage.name) == 0)
        (*inFile)["granted"] = false;
    auto last = inFile && (!inStore || IsInFileLast(*inFile, *inStore)) ? inFile : inStore;
    if (!last) return {};
    // Earlier versions noted neither.
    last->emplace("appName", AppInfo::appName);
    last->emplace("device", ThisDevice());
    if (last != inStore || last != inFile) Keep(*last);
    ConsentRecord record;
    Fill(*last, "granted", record.granted);
    Fill(*last, "policyVersion", record.policyVersion);
    Fill(*last, "timestampUtc", record.timestampUtc);
    Fill(*last, "edition", record.edition);
    Fill(*last, "appName", record.appName);
    return record;
}

bool ConsentFileStore::Save(bool granted, int policyVersion) {
    auto last = TryLoad();
    Json record{{"granted", granted},
                {"policyVersion", policyVersion},
                {"timestampUtc", UtcNowAfter(last ? last->timestampUtc : "")},
                {"edition", Customization::Get().Name()},
                {"device", ThisDevice()},
                {"appName", last ? last->appName : AppInfo::appName}};
    if (Failure error = Keep(record)) {
        Log::Error("[ConsentFileStore Save] Could not write consent to '{}': {}", File().string(), error);
        return false;
    }
    Log::Info("[ConsentFileStore Save] Consent saved: granted={} policyVersion={}", granted ? "True" : "False",
              policyVersion);
    return true;
}

} // namespace lumora
