#include "xr/turning/SwipeRotate.h"

#include "engine/base/Clock.h"
#include "engine/scene/Tween.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "state/tour/NodeState.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/WebViewStickScroll.h"

namespace lumora {

constexpr std::string_view turning = "turn";

void SwipeRotate::OnEnable() {
    for (auto* event : {&ControllerButtons::swipeEvent, &ControllerButtons::clickEvent})
        event->Add(*this, [this](SwipeDirection direction) { Swiped(direction); });
}

void SwipeRotate::OnDisable() {
    ControllerButtons::swipeEvent.Remove(*this);
    ControllerButtons::clickEvent.Remove(*this);
    Unlock();
}

void SwipeRotate::Unlock() { Tween::Stop(*this, turning); }

/// In a flat view the arrow keys have already turned the view while they were held.
void SwipeRotate::Swiped(SwipeDirection direction) {
    if (XRManager::vrActive && preferences.swipeEnabled.Get()) RotateView(direction);
}

void SwipeRotate::RotateView(SwipeDirection direction) {
    constexpr double timeBetween = 0.1;
    bool sideways = direction == SwipeDirection::Left || direction == SwipeDirection::Right;
    bool tooSoon = Tween::Running(*this, turning) || (lastTime && Time::Now() - *lastTime < timeBetween);
    if (!sideways || tooSoon || NodeState::currentRigTilt != 0 || WebViewStickScroll::PointerOverWebView()) return;
    lastTime = Time::Now();
    float angle = preferences.swipeAngle.Get() * (direction == SwipeDirection::Right ? 1.0f : -1.0f);
    // The turn is added step by step, so that a node which opens meanwhile can still turn the rig.
    Tween::Float(*this, turning, 0, angle, {.seconds = preferences.swipeTime.Get(), .ease = Ease::CubicOut},
                 [&rig = GetObject(), done = 0.0f](float turned) mutable {
                     rig.SetRotation(Euler(0, turned - std::exchange(done, turned), 0) * rig.Rotation());
                     // The user comes back from the menu with the same direction.
                     if (StateManager::IsTour()) NodeState::currentRigPanTour = EulerAngles(rig.Rotation()).y;
                 });
}

} // namespace lumora
