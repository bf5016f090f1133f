#include "foundation/preferences/Preferences.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Xml.h"
#include "engine/net/Http.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/PreferenceText.h"
#include "foundation/storage/ConsentFileStore.h"
#include "foundation/storage/StorageManager.h"

#include <map>

namespace lumora {

namespace {

struct FollowingSetting {
    Preference<bool>& preference;
    bool& setting;
};

/// The edition's settings that follow a preference, so that both always have the same value.
std::vector<FollowingSetting> FollowingSettings() {
    auto& settings = Customization::Get().appSettings;
    return {{preferences.enableGallery, settings.menuEnabled},
            {preferences.enablePopupMenu, settings.popupMenuEnabled},
            {preferences.autoStartTour, settings.autoStart}};
}

} // namespace

Preferences preferences;

/// On a desktop, a gaze mode that a key or a tour has left on ends with the run. What was chosen in the settings stays.
static void EndGazeMode() {
    auto& store = KeyValueStore::Get();
    bool isKept = store.GetInteger(preferences.keepGazeMode.name) == 1;
    if (LumoraConfig::Get().buildForBrand == XRDeviceBrand::Standalone && !isKept)
        store.Remove(preferences.gazeMode.name);
}

void Preferences::Init() {
    auto& edition = Customization::Get();
    EndGazeMode();
    subscriptions.clear();
    for (AnyPreference* each : AnyPreference::All()) {
        each->standard = each->askStandard();
        each->values[size_t(Scope::Global)].reset();
    }
    edition.preferencesOverride.SetCustomPreferences();
    LoadStored();
    for (FollowingSetting following : FollowingSettings()) {
        auto take = [following](Scope) { following.setting = following.preference.Get(); };
        take(Scope::Global);
        subscriptions.push_back(following.preference.onChange.Add(take));
    }
    edition.preferencesOverride.OverrideCustomPreferences();
    edition.preferencesOverride.ForceCustomPreferences();

    std::string address = GetAutoStartAddress(edition.appSettings.autoStartAddress);
    if (preferences.autoStartAddress.Get().empty() && !address.empty()) {
        Log::Info("[Preferences Init] Stored sAutoStartAddress is empty — restoring authored default: {}",
                  WithoutSecrets(address));
        preferences.autoStartAddress.SetForThisRun(address);
    }
    RestoreConsent();
    LoadSettingsFile();
    TakeCommandLine();
    subscriptions.push_back(EventManager::onResetPanorama.Add([] { ResetScope(Scope::Pano); }));
}

void Preferences::LoadStored() {
    auto reports = preferences.Reports();
    bool usersAreAsked = Customization::Get().privacySettings.usePrivacyConsent;
    for (AnyPreference* each : AnyPreference::All()) {
        if (each->name.starts_with("bAllow") || each->IsChosen()) continue;
        // A consent holds only with its record, which tells to which policy it was given.
        bool isConsent = each == &preferences.consentDataStorage || each == &preferences.consentDataStorageTemp;
        if (isConsent && usersAreAsked) continue;
        auto stored = each->Stored();
        // Where nobody is asked any more, the edition decides for those who have once agreed. A refusal holds.
        bool isReport = std::ranges::find(reports, each) != reports.end();
        if (isReport && !usersAreAsked && stored == AnyPreference::Value(true)) continue;
        if (stored) each->values[size_t(Scope::Global)] = std::move(stored);
    }
}

void Preferences::TakeCommandLine() {
    std::vector<AnyPreference*> asked;
    Customization::Get().WithOtherOverrides([&asked] {
        for (AnyPreference* each : AnyPreference::All())
            if (each->askStandard() != each->Standard()) asked.push_back(each);
    });
    for (AnyPreference* each : asked) each->Put(Scope::Global, each->Standard());
}

void Preferences::RestoreConsent() {
    auto consent = ConsentFileStore::TryLoad();
    if (!consent || consent->policyVersion < Customization::Get().privacySettings.policyVersion) return;
    Log::Info("[Preferences Init] Restoring consent from app state folder: granted={}",
              consent->granted ? "True" : "False");
    preferences.consentDataStorage.Set(consent->granted);
    preferences.consentDataStorageTemp.Set(consent->granted);
}

void Preferences::LoadSettingsFile() {
    std::string file = StorageManager::settingsPath + Customization::Get().appSettings.menuSettingsFile;
    if (!std::filesystem::is_regular_file(file)) {
        Log::Info("X [Preferences GetSettings] No global settings file found: {}", file);
        return;
    }
    Log::Info("[Preferences GetSettings] Global settings file found: {}", file);
    Failure error;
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
        AnyPreference* preference = Find(name);
        if (!preference || !IsValueOf(name, value)) continue;
        Log::Info("X [Preferences ParseSettings] Setting override: {} Value: {}", name, ForLog(name, value));
        preference->SetTextForThisRun(value);
    }
}

AnyPreference* Preferences::Find(std::string_view name) {
    auto& all = AnyPreference::All();
    if (auto found = std::ranges::find(all, name, &AnyPreference::name); found != all.end()) return *found;
    Log::Error("[Preferences] Setting does not exist: {}", name);
    return nullptr;
}

AnyPreference* Preferences::FindOrAdd(std::string_view name) {
    auto& all = AnyPreference::All();
    if (std::ranges::find(all, name, &AnyPreference::name) != all.end()) return Find(name);
    static const std::map<char, AnyPreference::Value> types{{'b', false}, {'i', 0}, {'f', 0.f}, {'s', std::string()}};
    auto type = types.find(name.empty() ? 0 : name.front());
    if (type == types.end()) return Find(name);
    Log::Info("[Preferences] The player has no preference {}, so it is the edition's own", name);
    added.push_back(std::make_unique<AnyPreference>(name, [=] { return type->second; }));
    return added.back().get();
}

std::string Preferences::ForLog(std::string_view name, std::string_view value) {
    return AnyPreference::IsPassword(name) ? "(hidden)" : WithoutSecrets(value);
}

void Preferences::ResetScope(Scope scope) {
    auto next = Scope(int(scope) + 1);
    // All values are removed before listeners are called: a listener must see what holds now.
    std::vector<AnyPreference*> changed;
    for (AnyPreference* each : AnyPreference::All()) {
        auto hidden = std::exchange(each->values[size_t(scope)], std::nullopt);
        if (hidden && *hidden != each->Find(next)) changed.push_back(each);
    }
    for (AnyPreference* each : changed) each->onChange(next);
}

std::string Preferences::GetAutoStartAddress(std::string_view otherwise) {
    std::string address(otherwise);
    XRDeviceBrand own = LumoraConfig::Get().buildForBrand;
    for (auto& entry : Customization::Get().appSettings.autoStartAddressList) {
        if (entry.brand == own) return entry.address;
        if (entry.brand == XRDeviceBrand::All) address = entry.address;
    }
    return address;
}

void Preferences::Reset() {
    subscriptions.clear();
    added.clear();
    for (AnyPreference* each : AnyPreference::All()) {
        each->standard.reset();
        each->values = {};
        each->onChange.RemoveAll();
    }
}

} // namespace lumora
