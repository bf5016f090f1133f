#include "xr/controllers/ControllerButtonAnimator.h"

#include "engine/xr/Headset.h"

namespace lumora {

void ControllerButtonAnimator::Update() {
    auto& now = Headset::Get().State().controllers[hand];
    if (!now) return;
    gripButton.Show(now->squeeze == true);
    triggerButton.Show(now->trigger == true);
    primaryButton.Show(now->primary == true);
    secondaryButton.Show(now->secondary == true || now->menu == true);
    thumbstickButton.Show(now->stickPressed == true);
}

} // namespace lumora
