#pragma once

#include "media/maps/MapView.h"

namespace lumora {

// What lies on a map and does not move with it. It stands beside the view, so that nobody drags the map by it.

/// Pointers move the view, and two buttons in its upper left corner zoom it where there is room for them: a laser and a
/// gaze have no wheel.
void AddMapControls(MapView& view);
/// Whose map it is, in its lower right corner.
void AddMapAttribution(MapView& view, std::string_view text);

} // namespace lumora
