#include "app/Identity.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/System.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/AppInfo.h"
#include "xr/devices/DeviceSerial.h"

namespace lumora {

namespace {

void AppendToName(std::string_view word) { AppInfo::appName = Replace(AppInfo::appName, word, "").append(word); }

/// The models of one maker, found by a part of their own names; the first match counts.
std::string PicoModel(const std::string& device) {
    struct Model {
        const char *sign, *secondSign, *name;
    };
    static constexpr Model models[] = {
        {"g2 4k", "", "Pico G2 4K"},        {"neo 2", "eye", "Pico Neo 2 Eye"}, {"neo 2", "", "Pico Neo 2"},
        {"neo 3", "eye", "Pico Neo 3 Eye"}, {"neo 3", "", "Pico Neo 3"},        {" a7", "", "Pico G3"},
        {" a8", "a81", "Pico 4 Ultra"},     {" a8", "ultra", "Pico 4 Ultra"},   {" a8", "", "Pico 4"},
    };
    for (auto& model : models)
        if (ContainsIgnoringCase(device, model.sign) && ContainsIgnoringCase(device, model.secondSign))
            return model.name;
    return device;
}

void NameByDevice(XRDeviceBrand brand) {
    switch (brand) {
    case XRDeviceBrand::Standalone: return;
    case XRDeviceBrand::Quest: return AppendToName(" Quest");
    case XRDeviceBrand::Cardboard: return AppendToName(" Cardboard");
    case XRDeviceBrand::Vive: return AppendToName(" Vive");
    case XRDeviceBrand::Pico:
    case XRDeviceBrand::PicoLegacy: AppInfo::appDevice = PicoModel(AppInfo::appDevice); return AppendToName(" Pico");
    default:
        if (!ContainsIgnoringCase(AppInfo::appDevice, "rift")) return;
        AppInfo::appDevice = "Oculus Rift";
        AppendToName(" Rift");
    }
}

} // namespace

void IdentifyProgram() {
    const LumoraConfig& config = LumoraConfig::Get();
    const AppSettings& settings = Customization::Get().appSettings;
    bool isStation = config.viewerMode == ViewerMode::Server;
    AppInfo::appBundleId = isStation ? settings.appIdentifierServer : settings.appIdentifier;
    AppInfo::appVersion = LUMORA_VERSION;
    AppInfo::appVersionCode = ReadInteger(Split(AppInfo::appVersion, ".").back()).value_or(0);
    AppInfo::appPlatform = "Linux";
    AppInfo::appDevice = AppInfo::userDeviceModel = System::DeviceModel();
    AppInfo::userDeviceOs = System::OperatingSystem();
    AppInfo::userDeviceId = System::DeviceId();

    NameByDevice(config.buildForBrand);
    if (isStation && !ContainsIgnoringCase(AppInfo::appName, "server")) AppendToName(" Server");
    if (config.viewerMode == ViewerMode::Viewer) AppendToName(" Client");
}

void IdentifyUser() {
    auto& store = KeyValueStore::Get();
    if (!store.Has("UserName")) store.SetText("UserName", "UNKNOWN");
    AppInfo::userName = store.GetText("UserName").value_or("UNKNOWN");

    DeviceSerial::Begin();
}

} // namespace lumora
