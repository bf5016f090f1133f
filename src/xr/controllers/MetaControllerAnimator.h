#pragma once

#include "engine/xr/HeadsetState.h"
#include "xr/controllers/ControllerPart.h"

namespace lumora {

/// Moves a model's trigger, grip and stick exactly as far as the fingers do, and its buttons. A model may lack some of
/// them.
class MetaControllerAnimator : public Component {
public:
    explicit MetaControllerAnimator(Side hand) : hand(hand) {}
    void Update() override;

    /// The first, the second and the menu button.
    ControllerPart button1, button2, button3;
    ControllerPart joyX, joyY, trigger, grip;

private:
    Side hand;
};

} // namespace lumora
