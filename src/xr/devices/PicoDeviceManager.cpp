/*
 * Hands the device's service its settings through AskService, so that one failed call does not
 * keep the others from being tried. Start launches the binding, which ends in the device's serial,
 * and a second later sets up the keys. The refresh rate and the foveation are remembered when they
 * are asked for, and OnEnterXR applies them again when the headset's view is entered.
 */
#include "xr/devices/PicoDeviceManager.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/xr/DeviceServices.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Preferences.h"
#include "xr/devices/DeviceSerial.h"
#include "xr/devices/XRManager.h"

#include <algorithm>

namespace lumora {

static void AskService(std::string_view what, const std::function<void(DeviceServices&)>& call) {
    Guarded(fmt::format("[PicoDeviceManager] {}", what), [&] { call(DeviceServices::Get()); });
}

static void SetKey(std::string_view what, const std::function<bool(DeviceServices&)>& call) {
    AskService(what, [&](DeviceServices& device) {
        if (!call(device)) Log::Info("[PicoDeviceManager SetKeys] The device refused: {}", what);
    });
}

bool PicoDeviceManager::Wanted() {
    XRDeviceBrand brand = LumoraConfig::Get().buildForBrand;
    return brand == XRDeviceBrand::Pico || brand == XRDeviceBrand::PicoLegacy || brand == XRDeviceBrand::PicoG2;
}

void PicoDeviceManager::Start() {
    StartRoutine(Bind());
    DeviceServices::Get().KeepScreenOn(true);
    After(1, [this] { Initialize(); });
    if (auto* manager = XRManager::Instance()) manager->enterXREvent.Add(*this, [this] { OnEnterXR(); });
}

Routine PicoDeviceManager::Bind() {
    constexpr double serialWaits = 3;
    // A false answer stands ready in case the call to Bind fails before it gives one; the waits
    // below then still end.
    auto bound = Pending<bool>::Of(false);
    AskService("binding", [&](DeviceServices& device) { bound = device.Bind(); });
    bound.Then([](bool success) { bindSuccess = success; });
    // The serial is settled after about three seconds at the latest. If the service has not
    // answered by then, Settle gets an empty one and falls back on the system's.
    co_await Until([&] { return bound.Ready(); }, serialWaits);
    std::string serial;
    if (bindSuccess) AskService("the serial", [&](DeviceServices& device) { serial = device.EquipmentSerial(); });
    DeviceSerial::Settle(serial);
    // This second wait has no limit; it only serves the log.
    if (!co_await bound) Log::Error("[PicoDeviceManager Start] Enterprise bind failed.");
}

void PicoDeviceManager::OnDestroy() {
    // The binding and the keys belong to the instance in charge, so a spare one that is destroyed
    // must leave them alone.
    if (Instance()) return;
    bindSuccess = false;
    SetKey("resetting the keys", &DeviceServices::ResetKeys);
    AskService("unbinding", &DeviceServices::Unbind);
}

void PicoDeviceManager::Initialize() {
    AskService("the screen's delay", [](DeviceServices& device) { device.SetScreenOffDelay(30); });
    for (auto* each :
         {&preferences.disableHomeButton, &preferences.disableHomeDoubleClick, &preferences.disableVolumeButton})
        each->onChange.Add(*this, [](Scope) { SetKeys(); });
    SetKeys();
}

void PicoDeviceManager::SetKeys() {
    using Click = DeviceServices::Click;
    // The steps below can only disable, so a key whose preference was turned off again comes back
    // through this reset.
    SetKey("resetting the keys", &DeviceServices::ResetKeys);
    if (preferences.disableHomeButton.Get())
        SetKey("disabling the home key", [](auto& device) { return device.DisableHomeKey(Click::Single); });
    if (preferences.disableHomeDoubleClick.Get())
        SetKey("disabling its double click", [](auto& device) { return device.DisableHomeKey(Click::Double); });
    if (preferences.disableVolumeButton.Get())
        SetKey("disabling the volume keys", [](DeviceServices& device) {
            device.SetVolume(preferences.globalVolume.Get());
            return device.DisableVolumeKeys();
        });
}

int PicoDeviceManager::GetTargetRefreshRate() {
    auto named = [](const char* part) { return ContainsIgnoringCase(AppInfo::userDeviceModel, part); };
    if (!named("pico")) return 0;
    // "Pico Neo 3" contains "neo" and gets 72; "Pico 4" contains none of the parts and gets 90.
    return std::ranges::any_of(std::array{" a7", "neo", "g3", "g2"}, named) ? 72 : 90;
}

void PicoDeviceManager::SetDisplayRefreshRate(float rate) {
    // Zero, which GetTargetRefreshRate gives for other makers and which lastRequestedRate holds at
    // first, changes nothing.
    if (rate <= 0) return;
    // Kept even if there is no device or it refuses, so that OnEnterXR can ask again.
    lastRequestedRate = rate;
    HeadsetDevice* device = Headset::Get().Device();
    bool taken = device && device->SetRefreshRate(rate);
    Log::Info("[PicoDeviceManager SetDisplayRefreshRate] Requested {} Hz, result={}", rate, taken);
    // The screens take a moment to change their rate.
    After(2, [] {
        if (HeadsetDevice* now = Headset::Get().Device())
            Log::Info("[PicoDeviceManager LogAppliedDisplayRate] Display frequency now: {} Hz", now->RefreshRate());
    });
}

void PicoDeviceManager::ApplyFoveation() {
    foveationRequested = true;
    // Ends attempts that still run, so that two routines do not ask side by side.
    foveating.Stop();
    foveating = StartRoutine(Foveate());
}

/// A headset may refuse foveation right after its start, so this tries again.
Routine PicoDeviceManager::Foveate() {
    for (int attempt = 1; attempt <= 4; attempt++) {
        // Fetched anew for each attempt, since the device may come or go during the wait; without
        // one the attempt counts as refused.
        HeadsetDevice* device = Headset::Get().Device();
        bool taken = device && device->UseFoveation();
        Log::Info("[PicoDeviceManager ApplyFoveation] SetFoveationLevel(Low) attempt {}: ok={}", attempt, taken);
        if (taken) break;
        co_await Seconds(1);
    }
}

void PicoDeviceManager::OnEnterXR() {
    SetDisplayRefreshRate(lastRequestedRate);
    if (foveationRequested) ApplyFoveation();
}

static void SetWakeLock(bool held, int sleepDelay) {
    AskService("the wake lock", [=](DeviceServices& device) {
        device.HoldWakeLock(held);
        device.SetSleepDelay(sleepDelay);
        // Both ways leave the screen's delay at 60, in place of the 30 from Initialize.
        device.SetScreenOffDelay(60);
    });
}

void PicoDeviceManager::GetWakeLock() { SetWakeLock(true, 1800); }
void PicoDeviceManager::ReleaseWakeLock() { SetWakeLock(false, 60); }

} // namespace lumora
