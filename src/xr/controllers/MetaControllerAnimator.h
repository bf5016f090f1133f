#pragma once

#include "engine/xr/HeadsetState.h"
#include "xr/controllers/ControllerPart.h"

namespace lumora {

/// Moves a model's trigger, grip and stick just as far as the fingers do, and its buttons. A model may lack any of
/// them.
class MetaControllerAnimator : public Component {
public:
    explicit MetaControllerAnimator(Side hand) : hand(hand) {}
    void Update() override;

    /// First, second and menu button.
    ControllerPart button1, button2, button3;
    ControllerPart joyX, joyY, trigger, grip;

private:
    Side hand;
};

} // namespace lumora
