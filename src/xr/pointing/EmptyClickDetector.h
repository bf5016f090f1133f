#pragma once

#include "engine/pointers/Pointer.h"

namespace lumora {

/// Tells ControllerButtons of a click that meets nothing, once a frame at most. A laser's counts when the trigger is
/// pulled; that of mouse or finger when it is let go, since it may yet turn the view. The headset's own button clicks
/// in the middle of the view.
class EmptyClickDetector : public Component {
public:
    void Start() override;

private:
    void OnHmdActivate();
    void Report(const PointerEvent& event);
    long lastFrame = 0;
    bool buttonHeld = false;
};

} // namespace lumora
