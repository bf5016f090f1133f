#include "xr/turning/DraggedCameraRotation.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Camera.h"

#include <algorithm>
#include <cmath>

namespace lumora {

void DraggedCameraRotation::Stop() {
    last.reset();
    speed = {0, 0};
}

void DraggedCameraRotation::Follow(std::optional<glm::vec2> hand) {
    auto seconds = float(Time::Delta());
    if (seconds <= 0) return;
    if (hand && last) {
        glm::vec2 turn = FollowTo(*last, *hand);
        // The speed is taken from the last few frames: a device may be silent in the very last one.
        constexpr float memory = 0.03f;
        speed = glm::mix(turn / seconds, speed, std::exp(-seconds / memory));
    } else if (hand) {
        speed = {0, 0};
    } else {
        // Leaves nine tenths of the speed after a sixtieth of a second.
        speed *= std::pow(0.9f, seconds * 60);
        if (glm::length(speed) < 0.5f) speed = {0, 0};
        Turn(speed * seconds);
    }
    last = hand;
}

/// Goes the way in short steps, as a fast computer does: close to a pole, a long one would lead past it and turn the
/// view away.
glm::vec2 DraggedCameraRotation::FollowTo(glm::vec2 from, glm::vec2 to) {
    constexpr float longest = 10;
    constexpr int most = 200;
    int steps = std::clamp(int(glm::distance(from, to) / longest) + 1, 1, most);
    glm::vec2 whole(0);
    for (int step = 0; step < steps; step++) {
        auto at = [&](int reached) { return glm::mix(from, to, float(reached) / float(steps)); };
        glm::vec2 turn = TurnBetween(at(step), at(step + 1)) * (reversed ? -1.0f : 1.0f);
        Turn(turn);
        whole += turn;
    }
    return whole;
}

glm::vec2 DraggedCameraRotation::TurnBetween(glm::vec2 from, glm::vec2 to) const {
    Camera* camera = Camera::Main();
    if (!camera || from == to) return {0, 0};
    glm::quat toHead = glm::conjugate(GetObject().Rotation());
    glm::vec3 held = toHead * camera->ScreenRay(from).direction, wanted = toHead * camera->ScreenRay(to).direction;

    // The view tilts by the height of the hand alone. If it also tilted to keep the held point exactly under a hand
    // that moves to the side, each such drag would begin a little lower than the last one, until only the ground is
    // seen.
    float tilt = glm::radians(Tilt());
    float up = std::atan2(held.y, held.z) - std::atan2(wanted.y, wanted.z);
    float newTilt = std::clamp(tilt + up, -glm::half_pi<float>(), glm::half_pi<float>());

    // The directions with a level head that faces the front.
    auto level = [](glm::vec3 seen, float angle) {
        return glm::vec3(seen.x, seen.y * std::cos(angle) + seen.z * std::sin(angle),
                         seen.z * std::cos(angle) - seen.y * std::sin(angle));
    };
    glm::vec3 point = level(held, tilt), there = level(wanted, newTilt);
    float exact = std::remainder(std::atan2(point.x, point.z) - std::atan2(there.x, there.z), glm::two_pi<float>());
    // Close to a pole, a short way on the screen would be a whole turn: there the view turns as it does at the horizon.
    float plain = std::atan2(held.x, held.z) - std::atan2(wanted.x, wanted.z);
    float heading = glm::mix(plain, exact, glm::smoothstep(0.1f, 0.25f, std::hypot(point.x, point.z)));
    return glm::degrees(glm::vec2(heading, newTilt - tilt));
}

} // namespace lumora
