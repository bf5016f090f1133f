#pragma once

#include "engine/graphics/Image.h"
#include "learning/heatmaps/HeatmapData.h"

namespace lumora {

/// 1440 x 720, all around: from clear over sun to clay where visitors looked longest, on the place without its colours.
/// Each look is spread over so many degrees. `backdrop` may be empty. Any thread.
Image DrawHeatmap(const HeatmapData& data, const Image& backdrop, float spread);

} // namespace lumora
