#pragma once

#include "engine/xr/HeadsetState.h"
#include "xr/controllers/ControllerPart.h"

namespace lumora {

/// Shows each part of a model either at rest or pressed. A model may lack any of them.
class ControllerButtonAnimator : public Component {
public:
    explicit ControllerButtonAnimator(Side hand) : hand(hand) {}
    void Update() override;

    /// The last one is a pad too.
    ControllerPart gripButton, triggerButton, primaryButton, secondaryButton, thumbstickButton;

private:
    Side hand;
};

} // namespace lumora
