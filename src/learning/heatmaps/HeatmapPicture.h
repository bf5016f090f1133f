#pragma once

#include "engine/graphics/Image.h"
#include "learning/heatmaps/HeatmapData.h"

namespace lumora {

/// A picture of all directions, 1440 x 720: from clear over yellow to red-brown where visitors looked longest, over the
/// place without its colours. Every look is spread over `spread` degrees. `backdrop` may be empty. Any thread.
Image DrawHeatmap(const HeatmapData& data, const Image& backdrop, float spread);

} // namespace lumora
