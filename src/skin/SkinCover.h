#pragma once

#include "engine/ui/Rectangle.h"

#include <vector>

namespace lumora {

/// The parts of a flat screen that the skin covers, in pixels: the player's own controls stay out of them. Hotspots,
/// which move, do not count, nor do elements that only tint the view.
std::vector<Rect> CoveredBySkin();

/// Whether no covered part touches a place within `screen`, a whole canvas on the screen, or comes close to it.
bool IsFree(const std::vector<Rect>& covered, const Rectangle& screen, const Rect& place);

} // namespace lumora
