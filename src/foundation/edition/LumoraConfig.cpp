/*
 * Keeps the one shared configuration and does the bookkeeping of a start: it compares the stored
 * version with the running one, counts the run and finds the local address.
 */
#include "foundation/edition/LumoraConfig.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/storage/NetworkTools.h"

namespace lumora {

LumoraConfig& LumoraConfig::Get() {
    static LumoraConfig config;
    return config;
}

XRDeviceType LumoraConfig::BuildForType() const {
    // A brand not listed here counts as a VR headset, so a new one without a headset needs its own
    // case.
    switch (buildForBrand) {
    case XRDeviceBrand::All:
    case XRDeviceBrand::Pimax: // runs without vertical sync
        return XRDeviceType::All;
    case XRDeviceBrand::Standalone:
    case XRDeviceBrand::Tablet: return XRDeviceType::NonVrHeadset;
    default: return XRDeviceType::VrHeadset;
    }
}

void LumoraConfig::CheckWhichRun() {
    auto& store = KeyValueStore::Get();
    auto lastVersion = store.GetText("Version");
    // A missing user name marks a first run, whatever version is stored. A name without a version
    // counts as an update.
    bool isFirstRun = !store.Has("UserName"), isUpdateRun = !isFirstRun && lastVersion != AppInfo::appVersion;
    if (isFirstRun)
        Log::Info("[LumoraConfig] First run: {}", AppInfo::appVersion);
    else if (isUpdateRun && lastVersion)
        Log::Info("[LumoraConfig] Version updated from {} to {}", *lastVersion, AppInfo::appVersion);
    else if (isUpdateRun)
        Log::Info("[LumoraConfig] Version updated to: {}", AppInfo::appVersion);

    if (isFirstRun || isUpdateRun) store.Remove("SplashMessage");
    // Stored only after the comparison, which needs the old value.
    store.SetText("Version", AppInfo::appVersion);
    // Leaves room for the 1 added below, so the counter stops at the largest int instead of
    // overflowing.
    constexpr int mostRuns = std::numeric_limits<int>::max() - 1; // a damaged store may hold any number
    store.SetInteger("RunCounter", std::min(store.GetInteger("RunCounter").value_or(0), mostRuns) + 1);
}

void LumoraConfig::FindLocalAddress() {
    localIP = NetworkTools::GetLocalIP();
    ViewerMode mode = Get().viewerMode;
    if (mode != ViewerMode::All) Log::Info("[Config] {} mode - IP: {}", NameOf(mode), localIP);
}

} // namespace lumora
