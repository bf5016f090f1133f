#include "xr/controllers/ControllerAdjustment.h"

#include "engine/base/Texts.h"
#include "foundation/ports/AppInfo.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/PointerRay.h"

#include <algorithm>

namespace lumora {

void ControllerAdjustment::OnEnable() {
    // A controller is hidden whenever the view is dark, which would end a wait here.
    if (!adjusted) StartRoutine(AdjustController());
}

Routine ControllerAdjustment::AdjustController() {
    co_await XRManager::WaitForXRStartup(30);
    adjusted = true;
    auto found = std::ranges::find_if(adjustments, [](const Adjustment& entry) {
        return ContainsIgnoringCase(AppInfo::userDeviceName, entry.controllerName) ||
               ContainsIgnoringCase(AppInfo::userDeviceModel, entry.controllerName);
    });
    Pose place;
    if (found != adjustments.end()) {
        place = {found->positionOffset, Euler(found->rotationOffset)};
        // This object stands below the ray's, so it moves along.
        if (auto* ray = GetObject().GetAbove<PointerRay>(true); ray && found->useAsRayOrigin)
            ray->origin = std::exchange(place, {});
    }
    GetObject().SetLocalPosition(place.position);
    GetObject().SetLocalRotation(place.rotation);
}

} // namespace lumora
