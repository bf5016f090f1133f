/*
 * In an edition for Cardboard, turns the phone upright at once and then lets the events of
 * XRManager turn it whenever the viewer is entered or left.
 */
#include "editions/marlo/MarloStart.h"

#include "engine/xr/DeviceServices.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/StartupFlags.h"
#include "xr/devices/XRManager.h"

namespace lumora {

void MarloStart::Start() {
    using Orientation = DeviceServices::Orientation;
    if (LumoraConfig::Get().buildForBrand != XRDeviceBrand::Cardboard) return;
    DeviceServices::Get().SetOrientation(Orientation::Portrait);
    // Only until the splash is over; after that MarloVRFlow sets the orientation.
    XRManager::The().exitXREvent.Add(*this, [] {
        if (!SplashController::splashFinished) DeviceServices::Get().SetOrientation(Orientation::Portrait);
    });
    // Unlike the handler above, this one applies after the splash too.
    XRManager::The().enterXREvent.Add(*this, [] { DeviceServices::Get().SetOrientation(Orientation::Landscape); });
}

} // namespace lumora
