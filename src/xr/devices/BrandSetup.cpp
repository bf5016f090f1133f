/*
 * Puts the components for this kind of device on one object, then fits frame rate and picture size
 * in steps: the window's limit at the start, the headset's settings when XRManager announces that
 * XR is entered, and a PICO device's own settings after the wait for XR to start.
 */
#include "xr/devices/BrandSetup.h"

#include "engine/graphics/Display.h"
#include "foundation/edition/Customization.h"
#include "xr/devices/CardboardStuff.h"
#include "xr/devices/PicoDeviceManager.h"
#include "xr/devices/XRManager.h"

namespace lumora {

void BrandSetup::Build() {
    Object& object = Object::Create("Device");
    if (PicoDeviceManager::Wanted()) object.Add<PicoDeviceManager>();
    if (LumoraConfig::Get().buildForBrand == XRDeviceBrand::Cardboard) object.Add<CardboardStuff>();
    object.Add<BrandSetup>();
}

void BrandSetup::Start() {
    const LumoraConfig& config = LumoraConfig::Get();
    bool capped = config.buildForBrand == XRDeviceBrand::Standalone && config.limitStandaloneFramerate;
    // The cap of 60 goes before the rate of the device or the edition, but just for a standalone
    // build that asks for it.
    if (!Display::Offscreen()) Display::SetFrameLimit(capped ? 60 : FrameRate());
    XRManager::The().enterXREvent.Add(*this, FitHeadset);
    if (PicoDeviceManager::Instance()) StartRoutine(SetUpPico());
}

// A rate that the device manager reports goes before the edition's; 0 or less counts as no rate.
int BrandSetup::FrameRate() {
    int ofDevice = PicoDeviceManager::GetTargetRefreshRate();
    return ofDevice > 0 ? ofDevice : Customization::Get().brandHandler.FrameRate();
}

Routine BrandSetup::SetUpPico() {
    co_await XRManager::WaitForXRStartup(30);
    PicoDeviceManager::The().SetDisplayRefreshRate(float(FrameRate()));
    PicoDeviceManager::The().ApplyFoveation();
}

void BrandSetup::FitHeadset() {
    HeadsetDevice* device = Headset::Get().Device();
    if (!device) return;
    // A scale of 0 or less leaves the headset's scale as it is.
    if (float scale = Customization::Get().brandHandler.RenderScale(); scale > 0) device->SetRenderScale(scale);
    // A PICO headset paces the frames itself, and ignores this.
    if (FrameRate() > 0 && !PicoDeviceManager::Instance()) device->SetRefreshRate(float(FrameRate()));
}

} // namespace lumora
