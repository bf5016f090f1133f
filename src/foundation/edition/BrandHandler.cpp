#include "foundation/edition/BrandHandler.h"

#include "foundation/edition/ObjectSwitcher.h"

namespace lumora {

void BrandHandler::SwitchObjects() const {
    XRDeviceBrand own = LumoraConfig::Get().buildForBrand;
    // An object may be listed for several devices: so all are hidden first, and then those for this device shown.
    for (bool on : {false, true})
        for (auto& entry : brandSettings)
            if ((entry.brandName == own) == on) ObjectSwitcher::Switch(entry.brandObjects, entry.brandComponents, on);
}

} // namespace lumora
