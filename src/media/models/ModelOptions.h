#pragma once

#include "engine/base/Maths.h"

#include <string>
#include <string_view>

namespace lumora {

/// A model's place and behaviour, as its author wrote them. Here X is to the right, Y ahead and Z up.
struct ModelOptions {
    /// The distance in metres in the hotspot's direction, to which the offsets are added. With `worldValues` only the
    /// offsets count.
    float distance = 1;
    bool worldValues = false;
    float offsetX = 0, offsetY = 0, offsetZ = 0;
    float angleX = 0, angleY = 0, angleZ = 0;
    /// A `grabscale` of -1 keeps the scale while the model is held.
    float scale = 1, grabscale = -1;
    bool grabbable = true;
    /// The brightness of the lamp, which all models share.
    float brightness = 1;
    /// The colour of parts that have no material in the file.
    std::string color = "white";
    Colour color32{1};
    /// The model returns this many seconds after it was let go, or when it was pushed this far away. Negative: never.
    float resettimer = 5, resetdistance = 2;
    /// In degrees a second.
    float spinX = 0, spinY = 0, spinZ = 0;
    bool isstatic = false, collide = true;
    /// `gravity`: the model falls once it was let go. `initialgravity`: it falls from the start.
    bool gravity = false, initialgravity = false;
    float weight = 1;
    /// The floor's height; -1000: that of the node.
    float floor = -1000;
    /// What the author has named beside these, for telling them; else empty.
    std::string unknown;

    /// Reads every {"modeloptions": {...}} in a hotspot's description. Throws std::runtime_error with what is wrong.
    static ModelOptions Parse(std::string_view description);
};

} // namespace lumora
