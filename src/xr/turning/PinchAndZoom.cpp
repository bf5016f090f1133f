#include "xr/turning/PinchAndZoom.h"

#include "engine/base/Clock.h"
#include "engine/pointers/Listeners.h"
#include "foundation/edition/Customization.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"
#include "xr/turning/ViewPress.h"

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

const AppSettings& Settings() { return Customization::Get().appSettings; }

/// Whether a list that scrolls, or a panel, uses the wheel.
bool WheelIsTaken() {
    auto hit = Pointers::Get().Under(PointerId::Mouse);
    return hit &&
           (NearestListener<PointerScroll>(hit->object.Get()) || IsOverScreenInterface(InputHelper::MousePosition()));
}

/// How much closer two fingers have come in this frame.
float Pinch() {
    if (InputHelper::TouchCount() != 2) return 0;
    const Touch &first = InputHelper::GetTouch(0), &second = InputHelper::GetTouch(1);
    // With both fingers on the interface, the gesture is for a map there.
    if (IsOverScreenInterface(first.position) && IsOverScreenInterface(second.position)) return 0;
    return glm::distance(first.position - first.delta, second.position - second.delta) -
           glm::distance(first.position, second.position);
}

} // namespace

void PinchAndZoom::Update() {
    if (XRManager::vrActive) return;
    if (float notches = InputHelper::MouseScroll().y; notches != 0 && !WheelIsTaken())
        Zoom(notches, Settings().mouseZoomSpeed);
    if (float closer = Pinch(); closer != 0) Zoom(closer, Settings().touchZoomSpeed);
    Glide();
}

void PinchAndZoom::OnDisable() {
    target.reset();
    rig.SetFieldOfView(Settings().startFOV);
}

void PinchAndZoom::ZoomIn() { Zoom(-1, Settings().zoomInOutFov); }
void PinchAndZoom::ZoomOut() { Zoom(1, Settings().zoomInOutFov); }

void PinchAndZoom::Zoom(float deltaMagnitudeDiff, float speed) {
    float current = rig.centre->fieldOfView;
    bool moving = target && last == current; // when another angle stands there, other code has set the view meanwhile
    target = std::clamp((moving ? *target : current) + deltaMagnitudeDiff * speed, Settings().zoomMinBound,
                        Settings().zoomMaxBound);
    last = current;
}

void PinchAndZoom::Glide() {
    if (!target) return;
    if (last != rig.centre->fieldOfView) return target.reset();
    float rest = (last - *target) * std::exp(-float(Time::Delta()) / 0.05f);
    if (std::abs(rest) < 0.01f) rest = 0;
    last = *target + rest;
    rig.SetFieldOfView(last);
    if (rest == 0) target.reset();
}

} // namespace lumora
