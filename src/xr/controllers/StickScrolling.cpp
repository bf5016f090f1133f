/*
 * Turns the stick's push into wheel events for the scroll view under the active laser, using the
 * axis that ControllerButtons gathers from the controllers.
 */
#include "xr/controllers/StickScrolling.h"

#include "engine/base/Clock.h"
#include "engine/pointers/Pointers.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

void StickScrolling::Update() {
    constexpr float deadZone = 0.3f, notchesPerSecond = 10;
    float push = ControllerButtons::PrimaryAxis.y;
    ScrollView* view = std::abs(push) > deadZone ? Target() : nullptr;
    if (!view) return;
    // A view was found, so the active ray exists here. A push of 0.5 gives 5 notches a second, or
    // 0.1 in a frame of 0.02 seconds.
    PointerEvent event{.pointer = ControllerHandler::activeRayInteractor->pointer,
                       .scroll = {0, push * notchesPerSecond * float(Time::Delta())}};
    view->OnPointerScroll(event);
}

ScrollView* StickScrolling::Target() {
    auto& ray = ControllerHandler::activeRayInteractor;
    auto hit = ray ? Pointers::Get().Under(ray->pointer) : std::nullopt;
    return hit && hit->object ? hit->object->GetAbove<ScrollView>() : nullptr;
}

} // namespace lumora
