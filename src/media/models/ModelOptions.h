#pragma once

#include "engine/base/Maths.h"

#include <string>
#include <string_view>

namespace lumora {

/// Where a model stands and how it behaves, as its author wrote it. Here X is to the right, Y ahead and Z up.
struct ModelOptions {
    /// Metres in the hotspot's direction, to which the offsets are added; with `worldValues` they alone count.
    float distance = 1;
    bool worldValues = false;
    float offsetX = 0, offsetY = 0, offsetZ = 0;
    float angleX = 0, angleY = 0, angleZ = 0;
    /// A `grabscale` of -1 keeps the scale while it is held.
    float scale = 1, grabscale = -1;
    bool grabbable = true;
    /// Of the lamp, which all models share.
    float brightness = 1;
    /// For what its file gives no look.
    std::string color = "white";
    Colour color32{1};
    /// It is home again so many seconds after it was let go, or pushed so far away. Negative: never.
    float resettimer = 5, resetdistance = 2;
    /// Degrees a second.
    float spinX = 0, spinY = 0, spinZ = 0;
    bool isstatic = false, collide = true;
    /// It falls once it was let go; from the start.
    bool gravity = false, initialgravity = false;
    float weight = 1;
    /// -1000: that of the node.
    float floor = -1000;

    /// From every {"modeloptions": {...}} in a hotspot's description. Throws std::runtime_error with what is wrong.
    static ModelOptions Parse(std::string_view description);
};

} // namespace lumora
