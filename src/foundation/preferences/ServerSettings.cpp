#include "foundation/preferences/ServerSettings.h"

#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/LocalAddress.h"
#include "foundation/edition/Customization.h"
#include "foundation/preferences/Preferences.h"

#include <nlohmann/json.hpp>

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

} // namespace

void ServerSettings::LoadSettingsFromPrefs() {
    std::string stored = preferences.serverJSON.Get();
    if (!stored.empty())
        ParseSettings(stored, false);
    else if (!Customization::Get().appSettings.serverSettings.empty())
        ParseSettings({}, true);
}

void ServerSettings::ParseSettings(std::string_view json, bool save) {
    if (json.empty()) json = Customization::Get().appSettings.serverSettings;
    if (json.empty()) return Replace({}, json, save);

    std::string error;
    auto read = ParseJson(json, &error);
    if (!read) return Log::Error("[ServerSettings ParseSettings] Failed to parse settings: {}", error);
    auto settings = read->is_object() ? read->find("Settings") : read->end();
    if (settings == read->end() || !settings->is_object()) return;
    Table table;
    for (auto& [key, value] : settings->items())
        table[key] = value.is_string() ? value.get<std::string>() : value.dump();
    Replace(std::move(table), json, save);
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
    std::string key = "FromServer_" + preference.name;
    if (value.empty()) {
        if (store.GetText(key) == preference.Chosen()) preference.Forget();
        store.Remove(key);
    } else {
        preference.Set(value);
        store.SetText(key, value);
    }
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
