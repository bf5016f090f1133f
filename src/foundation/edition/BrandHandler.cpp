#include "foundation/edition/BrandHandler.h"

#include "foundation/edition/ObjectSwitcher.h"

namespace lumora {

void BrandHandler::SwitchObjects() const {
    XRDeviceBrand own = LumoraConfig::Get().buildForBrand;
    // An object may be for several devices.
    for (bool on : {false, true})
        for (auto& entry : brandSettings)
            if ((entry.brandName == own) == on) ObjectSwitcher::Switch(entry.brandObjects, entry.brandComponents, on);
}

} // namespace lumora
