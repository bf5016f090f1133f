/*
 * Copies the controller's current buttons, stick and pulls into the model's parts in each frame.
 */
#include "xr/controllers/MetaControllerAnimator.h"

#include "engine/xr/Headset.h"

namespace lumora {

void MetaControllerAnimator::Update() {
    auto& now = Headset::Get().State().controllers[hand];
    // Without a controller the parts keep their last pose.
    if (!now) return;
    // A button that the controller does not report counts as released.
    button1.Show(now->primary == true);
    button2.Show(now->secondary == true);
    button3.Show(now->menu == true);
    glm::vec2 stick = now->stick.value_or(glm::vec2(0));
    joyX.Show(stick.x);
    joyY.Show(stick.y);
    trigger.Show(now->triggerPull);
    grip.Show(now->squeezePull);
}

} // namespace lumora
