#include "ui/widgets/OnScreenKeyboard.h"

#include "foundation/edition/LumoraConfig.h"
#include "xr/devices/XRManager.h"

namespace lumora {

bool OnScreenKeyboard::UseNativeKeyboard() {
    XRDeviceName device = LumoraConfig::Get().buildForDevice;
    return device == XRDeviceName::Tablet || (device == XRDeviceName::Cardboard && !XRManager::vrActive);
}

} // namespace lumora
