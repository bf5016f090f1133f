/*
 * Tells whether someone is there by comparing the headset's directions with stored ones and by
 * reading this frame's input. Now asks HeadsetMoved first, so the stored directions are brought up
 * to date even when a key or the mouse would have answered already.
 */
#include "xr/devices/DeviceUse.h"

#include "engine/scene/Input.h"
#include "engine/xr/Headset.h"

#include <algorithm>

namespace lumora {

namespace {

bool AreTouched() {
    const InputState& input = Input::State();
    constexpr float stickAtRest = 0.2f;
    return input.keysHeld.any() || input.keysDown.any() || !input.touches.empty() || input.pen.held ||
           input.mouseDelta != glm::vec2(0) || input.wheel != glm::vec2(0) ||
           std::ranges::any_of(input.mouseButtons, [](auto& button) { return button.held || button.down; }) ||
           input.gamepadSouth.held || input.gamepadEast.held || glm::length(input.gamepadLeftStick) > stickAtRest ||
           glm::length(input.gamepadRightStick) > stickAtRest;
}

bool IsHeld(const ControllerControls& controls) {
    for (auto button : {controls.trigger, controls.squeeze, controls.primary, controls.secondary, controls.menu,
                        controls.stickPressed})
        if (button.value_or(false)) return true;
    return glm::length(controls.stick.value_or(glm::vec2(0))) > 0.5f;
}

} // namespace

bool DeviceUse::Now() { return HeadsetMoved() || AreTouched(); }

bool DeviceUse::HeadsetMoved() {
    constexpr float leastDegrees = 2;
    const HeadsetState& state = Headset::Get().State();
    bool moved = false;
    // A stored direction moves on only when a turn reaches two degrees, so slow turns add up:
    // three steps of 0.8 degrees one way count at the third, at 2.4. The directions begin as zero,
    // which gives a product of 0, below the cosine of about 0.9994, so a first pose counts as
    // movement.
    auto follow = [&moved](glm::vec3& last, const std::optional<Pose>& pose) {
        if (!pose) return;
        glm::vec3 now = pose->rotation * glm::vec3(0, 0, 1);
        if (glm::dot(now, last) > std::cos(glm::radians(leastDegrees))) return;
        last = now;
        moved = true;
    };
    follow(directions[0], state.head);
    for (Side side : bothSides) {
        auto& controller = state.controllers[side];
        auto& hand = state.hands[side];
        // A controller goes before a hand, and both share the slot of their side, so a change from
        // one to the other can count as movement.
        follow(directions[1 + size_t(side)], controller ? controller->aim : hand ? hand->aim : std::nullopt);
        moved |= (controller && IsHeld(*controller)) || (hand && hand->pinching);
    }
    return moved;
}

} // namespace lumora
