#include "xr/devices/HeadsetEvents.h"

#include "engine/graphics/Camera.h"
#include "xr/devices/ControllerButtons.h"

namespace lumora {

void HeadsetEvents::Start() {
    ControllerButtons::headsetWornEvent.Add(*this, [this] { ShowCamera(false); });
    ControllerButtons::headsetRemovedEvent.Add(*this, [this] { ShowCamera(true); });
}

void HeadsetEvents::ShowCamera(bool on) const {
    if (!screenCamera) return;
    screenCamera->GetOrAdd<Camera>().depth = on ? 2 : -1;
    screenCamera->SetActive(on);
}

} // namespace lumora
