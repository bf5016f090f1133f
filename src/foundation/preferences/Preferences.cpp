#include "foundation/preferences/Preferences.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/SecretStore.h"
#include "engine/base/Texts.h"
#include "engine/base/Xml.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "foundation/storage/ConsentFileStore.h"
#include "foundation/storage/StorageManager.h"

namespace lumora {

namespace {

constexpr std::array<std::string_view, 4> layerNames{"pano", "tour", "session", "global"};

/// Passwords, which are kept in the store for secrets.
bool IsPassword(std::string_view key) { return key == "sLoginPassword" || key == "sChosenPassword"; }

size_t LayerIndex(std::string_view name) {
    return std::find(layerNames.begin(), layerNames.end(), name) - layerNames.begin();
}

/// The edition's setting that follows this preference, so that both always have the same value; null for most
/// preferences.
bool* EditionSettingOf(std::string_view key) {
    auto& settings = Customization::Get().appSettings;
    if (key == "bEnableGallery") return &settings.menuEnabled;
    if (key == "bEnablePopupMenu") return &settings.popupMenuEnabled;
    return key == "bAutoStartTour" ? &settings.autoStart : nullptr;
}

void ApplyToEdition(std::string_view key, bool value) {
    if (bool* setting = EditionSettingOf(key)) *setting = value;
}

/// The stored value as text. The first run stores the default.
std::string LoadStored(const std::string& key, const std::string& text) {
    auto& store = KeyValueStore::Get();
    switch (key.front()) {
    case 'b':
    case 'i': {
        if (auto stored = store.GetInteger(key)) return std::to_string(*stored);
        int value = ReadInteger(text).value_or(0);
        store.SetInteger(key, value);
        return std::to_string(value);
    }
    case 'f': {
        if (auto stored = store.GetFloat(key)) return WriteNumber(*stored);
        float value = float(ReadNumber(text).value_or(0));
        store.SetFloat(key, value);
        return WriteNumber(value);
    }
    case 's':
        if (IsPassword(key)) return SecretStore::Get(key).value_or(text);
        if (auto stored = store.GetText(key)) return *stored;
        store.SetText(key, text);
    }
    return text;
}

} // namespace

void Preferences::Init() {
    auto& edition = Customization::Get();
    SetDefaults();
    edition.preferencesOverride.SetCustomPreferences();
    LoadGlobalSettings();
    edition.preferencesOverride.OverrideCustomPreferences();
    edition.preferencesOverride.ForceCustomPreferences();

    std::string address = GetAutoStartAddress(edition.appSettings.autoStartAddress);
    if (GetString("sAutoStartAddress").empty() && !address.empty()) {
        Log::Info("[Preferences Init] Stored sAutoStartAddress is empty — restoring authored default: {}",
                  WithoutSecrets(address));
        SetString("global", "sAutoStartAddress", address, true);
    }
    RestoreConsent();
    LoadSettingsFile();
    panoramaReset = EventManager::onResetPanorama.Add([] { ResetPrefs("pano"); });
}

void Preferences::LoadGlobalSettings() {
    for (auto& [key, value] : *FindLayer("global")) {
        if (key.starts_with("bAllow")) continue; // only the edition decides on these
        // Until the user has chosen a value, a newer edition may change it.
        if (EditionSettingOf(key) && !KeyValueStore::Get().Has(key)) continue;
        value = LoadStored(key, value);
        ApplyToEdition(key, value == "1");
    }
}

void Preferences::RestoreConsent() {
    auto consent = ConsentFileStore::TryLoad();
    if (!consent || consent->policyVersion < Customization::Get().privacySettings.policyVersion) return;
    Log::Info("[Preferences Init] Restoring consent from app state folder: granted={}",
              consent->granted ? "True" : "False");
    SetBool("global", "bConsentDataStorage", consent->granted, true);
    SetBool("global", "bConsentDataStorageTemp", consent->granted, true);
}

void Preferences::LoadSettingsFile() {
    std::string file = StorageManager::settingsPath + Customization::Get().appSettings.menuSettingsFile;
    if (!std::filesystem::is_regular_file(file)) {
        Log::Info("X [Preferences GetSettings] No global settings file found: {}", file);
        return;
    }
    Log::Info("[Preferences GetSettings] Global settings file found: {}", file);
    std::string error;
    auto text = ReadFile(file, &error);
    if (!text) return Log::Error("[Preferences GetSettings] {}", error);
    ParseSettings(*text);
}

void Preferences::ParseSettings(std::string_view xml) {
    auto document = ParseXml(Trim(WithoutBom(xml)));
    if (!document)
        return Log::Error("[Preferences OnSettingsLoaded] Error parsing {}: {}",
                          Customization::Get().appSettings.menuSettingsFile, document.error);
    for (auto& found : document.document->select_nodes("//settings/startupoverrides/setting")) {
        std::string name = found.node().attribute("name").value(), value = found.node().attribute("value").value();
        if (name.empty() || value.empty()) continue;
        std::string shown = ForLog(name, value);
        if (Has("global", name)) {
            Log::Info("X [Preferences ParseSettings] Setting override: {} Value: {}", name, shown);
            SetValue("global", name, value);
        } else {
            Log::Error("[Preferences ParseSettings] Setting does not exist: {} Value: {}", name, shown);
        }
    }
}

std::string Preferences::GetString(std::string_view layer, std::string_view key) {
    size_t first = LayerIndex(layer);
    if (first == layers.size()) {
        Log::Error("[Preferences] Unknown dictionary: {}", layer);
        return {};
    }
    for (size_t i = first; i < layers.size(); i++)
        if (const std::string* value = layers[i].Find(key)) return *value;
    Log::Error("[Preferences] Setting {} not found in {} or higher", key, layer);
    return {};
}

bool Preferences::GetBool(std::string_view layer, std::string_view key) { return GetString(layer, key) == "1"; }

int Preferences::GetInt(std::string_view layer, std::string_view key) {
    return ReadInteger(GetString(layer, key)).value_or(0);
}

float Preferences::GetFloat(std::string_view layer, std::string_view key) {
    return float(ReadNumber(GetString(layer, key)).value_or(0));
}

Preferences::Layer* Preferences::FindLayer(std::string_view name) {
    size_t index = LayerIndex(name);
    if (index < layers.size()) return &layers[index];
    Log::Error("[Preference] Dictionary '{}' not found.", name);
    return nullptr;
}

bool Preferences::Has(std::string_view layer, std::string_view key) {
    Layer* found = FindLayer(layer);
    return found && found->Has(key);
}

void Preferences::Put(std::string_view layer, std::string_view key, std::string value) {
    Layer* found = FindLayer(layer);
    if (!found) return;
    if (layer == "global") ApplyToEdition(key, value == "1");
    (*found)[key] = std::move(value);
    TellChange(layer, key, GetString(layer, key));
}

void Preferences::SetString(std::string_view layer, std::string_view key, std::string_view value, bool save) {
    if (save && layer == "global") {
        if (IsPassword(key))
            value.empty() ? SecretStore::Remove(key) : void(SecretStore::Set(key, value));
        else
            KeyValueStore::Get().SetText(key, value);
    }
    Put(layer, key, std::string(value));
}

void Preferences::SetBool(std::string_view layer, std::string_view key, bool value, bool save) {
    SetInt(layer, key, value ? 1 : 0, save);
}

void Preferences::SetInt(std::string_view layer, std::string_view key, int value, bool save) {
    if (save && layer == "global") KeyValueStore::Get().SetInteger(key, value);
    Put(layer, key, std::to_string(value));
}

void Preferences::SetFloat(std::string_view layer, std::string_view key, float value, bool save) {
    if (save && layer == "global") KeyValueStore::Get().SetFloat(key, value);
    Put(layer, key, WriteNumber(value));
}

void Preferences::SetValue(std::string_view layer, std::string_view key, std::string_view value, bool save) {
    switch (key.empty() ? 0 : key.front()) {
    case 'b': return SetBool(layer, key, value == "1" || EqualsIgnoringCase(value, "true"), save);
    case 's': return SetString(layer, key, value, save);
    case 'i': return SetInt(layer, key, ReadInteger(value).value_or(0), save);
    case 'f': return SetFloat(layer, key, float(ReadNumber(value).value_or(0)), save);
    }
}

void Preferences::RemovePref(std::string_view layer, std::string_view key) {
    if (Layer* found = FindLayer(layer)) found->Remove(key);
}

void Preferences::TellChange(std::string_view layer, std::string_view key, const std::string& value) {
    if (auto event = events.find(key); event != events.end()) event->second(std::string(layer), event->first, value);
}

void Preferences::RegisterEvent(std::string_view layer, std::string_view key, const Referable& owner,
                                PreferencesEvent::Listener listener, bool runNow) {
    if (runNow) listener(std::string(layer), std::string(key), GetString(layer, key));
    events[std::string(key)].Add(owner, std::move(listener));
}

Subscription Preferences::RegisterEvent(std::string_view layer, std::string_view key,
                                        PreferencesEvent::Listener listener, bool runNow) {
    if (runNow) listener(std::string(layer), std::string(key), GetString(layer, key));
    return events[std::string(key)].Add(std::move(listener));
}

void Preferences::ResetPrefs(std::string_view layer) {
    Layer* found = FindLayer(layer);
    if (!found) return;
    // The layer is emptied before listeners are called: a listener that reads the preference must see the value that it
    // is told.
    Layer hidden = std::exchange(*found, {});
    if (layer == "global") return Init();
    std::string_view next = layerNames[LayerIndex(layer) + 1];
    for (auto& [key, value] : hidden)
        if (std::string shown = GetString(next, key); shown != value) TellChange(next, key, shown);
}

void Preferences::OnSessionStart() { *FindLayer("session") = {}; }

void Preferences::OnSessionEnd() { ResetPrefs("session"); }

std::string Preferences::ForLog(std::string_view key, std::string_view value) {
    return IsPassword(key) ? "(hidden)" : WithoutSecrets(value);
}

void Preferences::Reset() {
    layers = {};
    events.clear();
    panoramaReset.End();
}

} // namespace lumora
