#pragma once

#include "engine/graphics/Image.h"
#include "engine/scene/Routine.h"

#include <array>

namespace lumora {

/// The place that is shown, small and without anything that stands in it: what its heatmap is painted on.
class PlaceBackdrop {
public:
    /// Its six views, one after another over some frames.
    Routine Take();
    /// All around, as heatmaps lie. Any thread.
    Image Unrolled() const;

private:
    std::array<Image, 6> views;
};

} // namespace lumora
