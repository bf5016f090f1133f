#pragma once

#include "engine/base/Maths.h"

#include <array>

namespace lumora {

/// Notices whether anybody is there: somebody who touches mouse, keys or screen, or moves with a headset.
class DeviceUse {
public:
    /// Ask in each frame: whether a device is used now.
    bool Now();

private:
    bool HeadsetMoved();

    /// The directions of the head and the two hands when they last moved.
    std::array<glm::vec3, 3> directions{};
};

} // namespace lumora
