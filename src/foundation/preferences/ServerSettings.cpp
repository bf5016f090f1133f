#include "foundation/preferences/ServerSettings.h"

#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/LocalAddress.h"
#include "foundation/edition/Customization.h"
#include "foundation/preferences/Preferences.h"

#include <nlohmann/json.hpp>

#include <algorithm>

namespace lumora {

namespace {

/// Logs only the names of changed settings: a value may be a token.
void LogChanges(const ServerSettings::Table& before, const ServerSettings::Table& after) {
    std::vector<std::string> changes;
    for (auto& [key, value] : after) {
        const std::string* old = before.Find(key);
        if (!old || *old != value) changes.push_back(key + (old ? " changed" : " added"));
    }
    for (auto& [key, value] : before)
        if (!after.Has(key)) changes.push_back(key + " removed");
    if (!changes.empty()) Log::Info("[ServerSettings LogChanges] Server settings changed: {}", Join(changes, ", "));
}

/// The key for the value that a server has given this preference.
std::string MarkOf(const AnyPreference& preference) { return "FromServer_" + preference.name; }

} // namespace

void ServerSettings::ForgetOtherServers() {
    constexpr std::string_view key = "Server";
    auto& edition = Customization::Get().appSettings;
    const std::string& server = edition.useApiV2 ? edition.serverUrlV2 : edition.serverUrl;
    KeyValueStore& store = KeyValueStore::Get();
    auto known = store.GetText(key);
    if (known == server) return;
    store.SetText(key, server);
    // Earlier versions did not note whose words they stored.
    if (!known && !server.empty()) return;
    for (auto* each : {&preferences.autoStartAddress, &preferences.featuredToursUrl, &preferences.manualServerUrl}) {
        if (HasDecided(*each)) store.Remove(each->name);
        store.Remove(MarkOf(*each));
    }
    for (std::string_view words : {"sServerJSON", "V2_", "EasyUrl", "SettingsMessage", "SplashMessage", "AllowLog",
                                   "ImageVersion-", "ImageUrl-", "UserName", "LUMO_API_CLOCK_OFFSET"})
        store.RemoveAll(words);
}

void ServerSettings::LoadSettingsFromPrefs() {
    std::string stored = preferences.serverJSON.Get();
    if (!stored.empty())
        ParseSettings(stored, false);
    else if (!Customization::Get().appSettings.serverSettings.empty())
        ParseSettings({}, false);
}

void ServerSettings::ParseSettings(std::string_view json, bool save) {
    // The edition's own table is not stored, so that a newer edition can change it.
    std::string_view sent = json;
    if (json.empty()) json = Customization::Get().appSettings.serverSettings;
    if (json.empty()) return Replace({}, sent, save);

    std::string error;
    auto read = ParseJson(json, &error);
    if (!read) return Log::Error("[ServerSettings ParseSettings] Failed to parse settings: {}", error);
    auto settings = read->is_object() ? read->find("Settings") : read->end();
    if (settings == read->end() || !settings->is_object()) return;
    Table table;
    for (auto& [key, value] : settings->items())
        table[key] = value.is_string() ? value.get<std::string>() : value.dump();
    Replace(std::move(table), sent, save);
}

void ServerSettings::TakeSettings(std::string_view json, std::string_view server) {
    constexpr const char* login = "LoginServerUrl";
    auto sent = ParseJson(json);
    auto* settings = sent && sent->is_object() && sent->contains("Settings") ? &sent->at("Settings") : nullptr;
    std::string address;
    if (!settings || !settings->is_object() || !Fill(*settings, login, address) ||
        (IsSafeAddress(server) && IsSafeAddress(address)))
        return ParseSettings(json, true);
    Log::Error("[ServerSettings TakeSettings] {} is left out: it must come over https, and name such an address",
               login);
    settings->erase(login);
    ParseSettings(WriteJson(*sent), true);
}

void ServerSettings::Decide(UserChoice<std::string>& preference, const std::string& value) {
    KeyValueStore& store = KeyValueStore::Get();
    if (value.empty()) {
        if (HasDecided(preference)) preference.Forget();
        store.Remove(MarkOf(preference));
    } else {
        // Whoever follows the preference may ask the server again.
        if (store.GetText(preference.name) != value || preference.Chosen() != value) preference.Set(value);
        store.SetText(MarkOf(preference), value);
    }
}

bool ServerSettings::HasDecided(const AnyPreference& preference) {
    KeyValueStore& store = KeyValueStore::Get();
    auto value = store.GetText(preference.name), given = store.GetText(MarkOf(preference));
    if (!value || given) return value && given == value;
    // Earlier versions did not mark all values. Users can name a station themselves, and editions anything.
    auto& own = Customization::Get().preferencesOverride.overrideCustomPreferences;
    return &preference != &preferences.manualServerUrl &&
           std::ranges::none_of(own, [&](auto& entry) { return entry.preferenceName == preference.name; });
}

void ServerSettings::Replace(Table table, std::string_view json, bool save) {
    std::swap(Settings, table);
    if (save) {
        preferences.serverJSON.Set(std::string(json));
        LogChanges(table, Settings);
    }
    onSettingsParsed(Settings);
}

} // namespace lumora
