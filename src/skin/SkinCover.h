#pragma once

#include "engine/ui/Rectangle.h"

#include <vector>

namespace lumora {

/// Where the skin shows something on a flat screen, in pixels: the player's own controls keep out of there. Hotspots
/// wander and do not count, nor does what only tints the view.
std::vector<Rect> CoveredBySkin();

/// Whether none of them touches a place within `screen`, a whole canvas on the screen, or comes close to it.
bool IsFree(const std::vector<Rect>& covered, const Rectangle& screen, const Rect& place);

} // namespace lumora
