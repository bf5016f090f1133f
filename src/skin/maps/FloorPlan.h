#pragma once

#include "foundation/values/Record.h"
#include "media/maps/MapTiles.h"

namespace lumora {

/// The pictures of a floor plan, as the tour has exported them into "maptiles".
struct FloorPlan {
    /// `simple`: the skin wants one picture, whatever tiles there are. None for a plan without a size.
    static std::optional<FloorPlan> Read(const Record& map, bool simple);

    /// With addresses in the skin's folder and in the tour's "images".
    MapTileSource tiles;
    /// The zoom at which a pixel of the plan is a pixel of the skin.
    float fullZoom = 0;
};

} // namespace lumora
