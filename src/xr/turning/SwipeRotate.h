#pragma once

#include "xr/devices/ControllerButtons.h"

#include <optional>

namespace lumora {

/// Turns its object, the rig, by a step to the side, for viewers in a headset who can't turn around. The preferences
/// `swipeAngle` and `swipeTime` say how far and how fast.
class SwipeRotate : public Component {
public:
    using SwipeDirection = ControllerButtons::SwipeDirection;

    void OnEnable() override;
    void OnDisable() override;

    /// Does nothing while a turn runs or has just begun, nor while the rig is tilted.
    void RotateView(SwipeDirection direction);
    void RotateLeft() { RotateView(SwipeDirection::Left); }
    void RotateRight() { RotateView(SwipeDirection::Right); }
    /// Ends a turn at its present angle.
    void Unlock();

private:
    void Swiped(SwipeDirection direction);
    std::optional<double> lastTime;
};

} // namespace lumora
