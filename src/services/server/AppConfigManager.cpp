#include "services/server/AppConfigManager.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/preferences/ServerSettings.h"
#include "services/server/ApiClient.h"
#include "services/server/ApiConfig.h"
#include "services/server/TourFeed.h"
#include "services/telemetry/Loggly.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

constexpr std::string_view configKey = "V2_AppConfig_Json", versionKey = "V2_AppConfig_Version";

/// Null when the part is missing or null.
const Json* PartOf(const Json& config, std::string_view name) {
    const Json* part = FindMember(config, name);
    return part && part->is_object() ? part : nullptr;
}

/// Empty when the text is missing or null.
std::optional<std::string> TextOf(const Json* part, std::string_view name) {
    const Json* text = part ? FindMember(*part, name) : nullptr;
    return text && text->is_string() ? std::optional(text->get<std::string>()) : std::nullopt;
}

void KeepText(std::string_view key, const std::optional<std::string>& text) {
    if (text) KeyValueStore::Get().SetText(key, *text);
}

std::shared_ptr<const Json> ReadConfig(std::string_view text, std::string& error) {
    auto json = ParseJson(text, &error);
    if (!json) return {};
    const Json* version = json->is_object() ? FindMember(*json, "config_version") : nullptr;
    if (version && version->is_number_integer()) return std::make_shared<Json>(std::move(*json));
    error = "there is no config_version in it";
    return {};
}

} // namespace

AppConfigManager& AppConfigManager::Instance() {
    if (!instance) instance = std::make_unique<AppConfigManager>();
    return *instance;
}

AppConfigManager::AppConfigManager() {
    auto& store = KeyValueStore::Get();
    cachedConfigVersion = fetchedVersion = store.GetInteger(versionKey).value_or(0);
    std::string kept = store.GetText(configKey).value_or(""), error;
    if (kept.empty()) return;
    config = ReadConfig(kept, error);
    if (!config) Log::Error("[AppConfigManager] Failed to parse cached config: {}", error);
}

Routine AppConfigManager::FetchConfig(std::function<void(bool)> onComplete) {
    auto tell = [&](bool success) {
        if (onComplete) onComplete(success);
    };
    if (isFetching) co_return tell(false);
    std::string problem;
    {
        struct Fetching {
            bool& on;
            ~Fetching() { on = false; }
        } fetching{isFetching};
        isFetching = hasAttempted = true;
        staleSignaledDuringFetch = false;
        Json request{{"app_name", ApiConfig::AppName()}, {"device_type", ApiConfig::DeviceType()}};
        ApiResponse answer = co_await ApiClient::Post(ApiConfig::ConfigEndpoint(), WriteJson(request));
        problem = answer.success ? Take(answer.body) : answer.error;
    }
    if (problem.empty()) {
        tell(true);
        if (staleSignaledDuringFetch) onConfigVersionStale();
        co_return;
    }
    Log::Info("[AppConfigManager] Config fetch failed, keeping cached/default config: {}", problem);
    // After a failure, the newer version must count as new when it is announced again.
    cachedConfigVersion = fetchedVersion;
    tell(false);
}

std::string AppConfigManager::Take(const std::string& text) {
    std::string error;
    auto read = ReadConfig(text, error);
    if (!read) return error;
    config = std::move(read);
    int version = 0;
    Fill(*config, "config_version", version);
    fetchedVersion = version;
    // An even newer version may have been announced meanwhile.
    staleSignaledDuringFetch &= version < cachedConfigVersion;
    if (!staleSignaledDuringFetch) cachedConfigVersion = version;
    hasFetched = true;
    KeyValueStore::Get().SetText(configKey, text);
    KeyValueStore::Get().SetInteger(versionKey, version);
    Guarded("AppConfigManager.ApplyConfig", [this] { ApplyConfig(); });
    return {};
}

void AppConfigManager::ApplyConfig() {
    if (const Json* words = PartOf(*config, "easy_url")) {
        if (auto path = TextOf(words, "path"); path && !path->empty()) KeepText("EasyUrlPath", path);
        KeepText("EasyUrlInfo", TextOf(words, "info"));
        KeepText("EasyUrlStatus", TextOf(words, "status"));
        KeepText("EasyUrlPlaceholder", TextOf(words, "placeholder"));
    }
    if (const Json* logging = PartOf(*config, "logging")) {
        bool log = false, errors = false;
        Fill(*logging, "allow_log", log);
        Fill(*logging, "allow_log_error", errors);
        Loggly::SetLogSettings(log, errors);
    }
    KeepText("SettingsMessage", TextOf(PartOf(*config, "messages"), "settings"));
    ServerSettings::Decide(preferences.manualServerUrl, TextOf(config.get(), "remote_server").value_or(""));
    ApplyFeaturedUrl();
    if (const Json* media = PartOf(*config, "media"))
        for (auto& [name, picture] : media->items())
            TourFeed::AnnouncePicture(ApiConfig::ConfigEndpoint(), name,
                                      TextOf(PartOf(*media, name), "url").value_or(""),
                                      TextOf(PartOf(*media, name), "version").value_or(""));
    ApplyServerSettings();
    Log::Info("[AppConfigManager] Applied fresh config (version {})", fetchedVersion);
    onConfigApplied();
}

void AppConfigManager::ApplyFeaturedUrl() {
    std::string& edition = Customization::Get().appSettings.serverFeaturedUrl;
    if (!originalServerFeaturedUrl) originalServerFeaturedUrl = edition;
    std::string address = TextOf(config.get(), "featured_tours_url").value_or("");
    preferences.featuredToursUrl.Set(address);
    edition = address.empty() ? *originalServerFeaturedUrl : address;
}

void AppConfigManager::ApplyServerSettings() const {
    const Json* settings = FindMember(*config, "settings");
    if (settings && settings->is_object())
        return ServerSettings::TakeSettings(WriteJson(Json{{"Settings", *settings}}), ApiConfig::ConfigEndpoint());
    if (!settings || settings->is_null() || (settings->is_array() && settings->empty()))
        Log::Warning("[AppConfigManager ApplyServerSettings] No server settings in config — resetting to app defaults");
    else
        Log::Error("[AppConfigManager ApplyServerSettings] Config 'settings' is not a JSON object ({}) — resetting",
                   settings->type_name());
    ServerSettings::ParseSettings({}, true);
}

bool AppConfigManager::UpdateConfigVersion(int received) {
    if (received <= cachedConfigVersion) return false;
    cachedConfigVersion = received;
    staleSignaledDuringFetch = isFetching;
    onConfigVersionStale();
    return true;
}

std::string AppConfigManager::GetStartTourUrl() const { return TextOf(config.get(), "start_tour").value_or(""); }

std::optional<std::string> AppConfigManager::SplashMessage() const {
    return config ? std::optional(TextOf(PartOf(*config, "messages"), "splash").value_or("")) : std::nullopt;
}

} // namespace lumora
