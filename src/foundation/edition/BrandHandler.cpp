#include "foundation/edition/BrandHandler.h"

#include "engine/graphics/Display.h"
#include "foundation/edition/ObjectSwitcher.h"

namespace lumora {

void BrandHandler::SwitchObjects() const {
    XRDeviceBrand own = LumoraConfig::Get().buildForBrand;
    // An object may be for several devices.
    for (bool on : {false, true})
        for (auto& entry : brandSettings)
            if ((entry.brandName == own) == on) ObjectSwitcher::Switch(entry.brandObjects, entry.brandComponents, on);
}

void BrandHandler::ApplyFrameRate() const {
    const LumoraConfig& config = LumoraConfig::Get();
    int rate = 0;
    for (auto& entry : brandSettings)
        if (entry.brandName == config.buildForBrand && entry.frameRate > 0) rate = entry.frameRate;
    if (config.buildForBrand == XRDeviceBrand::Standalone && config.limitStandaloneFramerate) rate = 60;
    if (rate > 0) Display::SetFrameLimit(rate);
}

float BrandHandler::RenderScale() const {
    float scale = 0;
    for (auto& entry : brandSettings)
        if (entry.brandName == LumoraConfig::Get().buildForBrand && entry.renderScale > 0) scale = entry.renderScale;
    return scale;
}

} // namespace lumora
