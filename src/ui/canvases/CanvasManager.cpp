/*
 * Picks the screen reference by the brand in the build's configuration: three brands have a
 * setting of the edition, and the others get 2560 by 1600.
 */
#include "ui/canvases/CanvasManager.h"

#include "foundation/edition/Customization.h"

namespace lumora {

glm::vec2 CanvasManager::GetBrandScreenReference() {
    const AppSettings& settings = Customization::Get().appSettings;
    switch (LumoraConfig::Get().buildForBrand) {
    case XRDeviceBrand::Standalone: return settings.screenScaleStandalone;
    case XRDeviceBrand::Cardboard: return settings.screenScaleCardboard;
    case XRDeviceBrand::Tablet: return settings.screenScaleTablet;
    default: return {2560, 1600};
    }
}

} // namespace lumora
