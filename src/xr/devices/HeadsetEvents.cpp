#include "xr/devices/HeadsetEvents.h"

#include "engine/graphics/Camera.h"
#include "engine/xr/Headset.h"
#include "xr/devices/XRManager.h"

namespace lumora {

void HeadsetEvents::Start() {
    // A headset that stops is taken off too, and then the screen is the viewer's.
    auto check = [this](auto) { ShowCamera(Headset::Get().Running() && !Headset::Get().State().worn); };
    Headset::Get().onWorn.Add(*this, check);
    XRManager::The().xrActiveStateChange.Add(*this, check);
    check(false);
}

void HeadsetEvents::ShowCamera(bool on) const {
    if (!screenCamera) return;
    screenCamera->GetOrAdd<Camera>().depth = on ? 2 : -1;
    screenCamera->SetActive(on);
}

} // namespace lumora
