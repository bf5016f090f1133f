#pragma once

#include "xr/devices/ControllerButtons.h"

#include <optional>

namespace lumora {

/// Turns its object, the rig, by a step to the side: for a viewer in a headset who cannot turn around. The preferences
/// "fSwipeAngle" and "fSwipeTime" say how far and how fast.
class SwipeRotate : public Component {
public:
    using SwipeDirection = ControllerButtons::SwipeDirection;

    void OnEnable() override;
    void OnDisable() override;

    /// Not while a turn runs or has just begun, nor while the rig is tilted.
    void RotateView(SwipeDirection direction);
    void RotateLeft() { RotateView(SwipeDirection::Left); }
    void RotateRight() { RotateView(SwipeDirection::Right); }
    /// Ends a turn where it is.
    void Unlock();

private:
    void Swiped(SwipeDirection direction);
    std::optional<double> lastTime;
};

} // namespace lumora
