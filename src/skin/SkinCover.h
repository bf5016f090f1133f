#pragma once

#include "engine/base/Maths.h"

#include <vector>

namespace lumora {

/// Where the skin shows something on a flat screen, in pixels: the player's own controls keep out of there. Hotspots
/// wander and do not count, nor does what only tints the view.
std::vector<Rect> CoveredBySkin();

} // namespace lumora
