#pragma once

#include "engine/pointers/Pointer.h"

namespace lumora {

/// Tells ControllerButtons about a click that meets nothing, once a frame at most. With a laser, pulling the trigger
/// counts. With mouse or finger, letting go counts, since a press may still turn the view. The headset's own button
/// clicks in the middle of the view.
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
