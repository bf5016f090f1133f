#include "services/server/ConnectOrvex.h"

#include "engine/base/Clock.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Xml.h"
#include "engine/graphics/TextureLimit.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/SplashMessage.h"
#include "foundation/preferences/Consent.h"
#include "foundation/preferences/ServerSettings.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "services/telemetry/Loggly.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

/// In seconds.
constexpr double serialPatience = 5, connectionTimeout = 20;

std::optional<std::string> AttributeOf(const pugi::xml_node& node, const char* name) {
    auto attribute = node.attribute(name);
    return attribute ? std::optional<std::string>(attribute.value()) : std::nullopt;
}

} // namespace

Form ConnectOrvex::GetPostForm(std::string content, std::string type, int level) {
    const AppSettings& edition = Customization::Get().appSettings;
    const LumoraConfig& config = LumoraConfig::Get();
    auto personal = [known = Consent::ToData()](const std::string& value) { return known ? value : std::string(); };
    Form form;
    form.Add("app_name", AppInfo::appName);
    form.Add("app_product_name", edition.appName);
    form.Add("app_version", AppInfo::appVersion);
    form.Add("app_version_code", AppInfo::appVersionCode);
    form.Add("app_comment", AppInfo::appComment);
    form.Add("app_branded", edition.brandedVersion);
    form.Add("app_storageonly", edition.storageOnly);
    form.Add("app_mode", std::string(NameOf(config.viewerMode)));
    form.Add("vr_device", AppInfo::appDevice);
    form.Add("vr_controller", AppInfo::controllerName);
    form.Add("android_id", personal(AppInfo::userAndroidId));
    form.Add("device_model", AppInfo::userDeviceModel);
    form.Add("device_name", personal(AppInfo::userDeviceName));
    form.Add("device_os", AppInfo::userDeviceOs);
    form.Add("device_platform", AppInfo::appPlatform);
    form.Add("device_id", personal(AppInfo::userDeviceId));
    form.Add("device_serial", personal(AppInfo::userDeviceSerial));
    form.Add("user_name", personal(AppInfo::userName));
    form.Add("demo_mode", edition.demoMode);
    form.Add("max_texturesize", LargestTextureSide());
    form.Add("tour_xml", personal(WithoutSecrets(TourState::currentTourXml)));
    form.Add("tour_node", personal(NodeState::currentNodeId));
    form.Add("storage_location", personal(StorageManager::internalStoragePath));
    form.Add("storage_ext", personal(StorageManager::externalStoragePath));
    form.Add("message", std::move(content));
    form.Add("message_type", std::move(type));
    form.Add("message_level", level);
    form.Add("uses_avc", config.buildForBrand == XRDeviceBrand::Standalone);
    return form;
}

Routine ConnectOrvex::GetClientData(std::string action, ApiResponse& answer) {
    clientDataLoaded = false;
    clientDataStartTime = Time::UnscaledNow();
    co_await Until([] { return AppInfo::userDeviceSerialDetermined; }, serialPatience);
    HttpResponse reply =
        co_await Http::Send(GetPostForm("Request XML for client", action, 0)
                                .PostTo(Customization::Get().appSettings.serverUrl, connectionTimeout));
    std::string problem = reply.Ok() ? ClientDataReceived(reply.body) : reply.error.ForLog();
    clientDataLoaded = problem.empty();
    if (problem.empty()) {
        answer = ApiResponse::Ok(std::move(reply.body));
        co_return;
    }
    Log::Info("[ConnectOrvex] No client data: {}", problem);
    answer = ApiResponse::Fail(problem, reply.status);
}

std::string ConnectOrvex::ClientDataReceived(const std::string& reply) {
    XmlResult document = ParseXml(RemoveBOM(reply));
    if (!document) return document.error;
    auto roots = document.document->select_nodes("//lumora");
    if (roots.empty()) return "it is no answer of the server";
    for (auto& root : roots)
        for (auto& part : root.node().children()) {
            std::string_view name = part.name();
            if (name == "clientdata") ApplyClientData(part);
            if (name == "easyurl") ApplyTexts(part);
            if (name != "messages") continue;
            SplashMessage::Set(part.attribute("splash").value());
            if (auto text = AttributeOf(part, "settings")) KeyValueStore::Get().SetText("SettingsMessage", *text);
        }
    return {};
}

void ConnectOrvex::ApplyClientData(const pugi::xml_node& data) {
    if (std::string name = data.attribute("clientname").value(); !name.empty()) {
        AppInfo::userName = name;
        KeyValueStore::Get().SetText("UserName", name);
    }
    if (auto tour = AttributeOf(data, "starttour")) ApplyStartTour(*tour);
    if (auto remote = AttributeOf(data, "remoteserver")) ServerSettings::Decide(preferences.manualServerUrl, *remote);
    if (std::string tours = data.attribute("customtours").value(); !tours.empty()) ApplyCustomTours(tours);

    auto isOn = [&](const char* name) -> std::optional<bool> {
        std::string value = data.attribute(name).value();
        return value.empty() ? std::nullopt : std::optional(value == "1");
    };
    Loggly::SetLogSettings(isOn("allowlog"), isOn("allowlogerror"));
    if (auto settings = AttributeOf(data, "settings"))
        ServerSettings::TakeSettings(*settings, Customization::Get().appSettings.serverUrl);
}

void ConnectOrvex::ApplyStartTour(const std::string& address) {
    std::string wanted =
        address.empty() ? Preferences::GetAutoStartAddress(Customization::Get().appSettings.autoStartAddress) : address;
    bool isNew = wanted != preferences.autoStartAddress.Get();
    ServerSettings::Decide(preferences.autoStartAddress, address);
    if (!isNew) return;
    Log::Info("[ConnectOrvex] Received new starttour: {}", WithoutSecrets(wanted));
    if (!address.empty() && std::exchange(startTourFailed, false))
        Navigator::Get().StartTour(Address::OfTour(address), Customization::Get().appSettings.startTourType, true);
}

void ConnectOrvex::ApplyCustomTours(const std::string& address) {
    ServerSettings::Decide(preferences.featuredToursUrl, address == "*" ? "" : address);
}

void ConnectOrvex::ApplyTexts(const pugi::xml_node& easyUrl) {
    for (auto [attribute, key] : {std::pair("path", "EasyUrlPath"), std::pair("info", "EasyUrlInfo"),
                                  std::pair("status", "EasyUrlStatus"), std::pair("placeholder", "EasyUrlPlaceholder")})
        if (auto text = AttributeOf(easyUrl, attribute)) KeyValueStore::Get().SetText(key, *text);
}

} // namespace lumora
