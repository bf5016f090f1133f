#pragma once

#include "engine/graphics/Image.h"
#include "engine/scene/Routine.h"

#include <array>

namespace lumora {

/// A small picture of the present place without anything that stands in it, as the ground for its heatmap.
class PlaceBackdrop {
public:
    /// Takes the six views of the place, one after another over some frames.
    Routine Take();
    /// The views as one picture of all directions, in the form of heatmaps. Any thread.
    Image Unrolled() const;

private:
    std::array<Image, 6> views;
};

} // namespace lumora
