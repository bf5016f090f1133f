#pragma once

#include "engine/ui/Rectangle.h"

#include <string_view>

namespace lumora {

/// How a picture of its own size stands in an element of another.
struct PictureFit {
    enum class Scaling { None, Min, Max, Horizontal, Vertical, Fill };
    /// An unknown name means that the picture fills its place.
    static Scaling ScalingNamed(std::string_view name);

    Scaling scaling = Scaling::Fill;
    /// 0 upper left to 8 lower right, row by row.
    int alignment = 4;
    bool enlarges = true;

    /// A picture without a known size fills the room.
    void Apply(Rectangle& place, glm::vec2 own, glm::vec2 room) const;
};

} // namespace lumora
