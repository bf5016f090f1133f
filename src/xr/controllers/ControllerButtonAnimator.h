#pragma once

#include "engine/xr/HeadsetState.h"
#include "xr/controllers/ControllerPart.h"

namespace lumora {

/// Shows every part of a model either at rest or pressed. A model may lack some of them.
class ControllerButtonAnimator : public Component {
public:
    explicit ControllerButtonAnimator(Side hand) : hand(hand) {}
    void Update() override;

    /// `thumbstickButton` may also be a touchpad.
    ControllerPart gripButton, triggerButton, primaryButton, secondaryButton, thumbstickButton;

private:
    Side hand;
};

} // namespace lumora
