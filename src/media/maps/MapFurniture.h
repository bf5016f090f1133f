#pragma once

#include "media/maps/MapView.h"

namespace lumora {

// Parts that lie on a map and do not move with it. They stand beside the view, so that the map can't be dragged by
// them.

/// Lets pointers move the view. If there is room, two buttons in its upper left corner zoom it, since a laser and a
/// gaze have no wheel.
void AddMapControls(MapView& view);
/// Names the map's owner in its lower right corner.
void AddMapAttribution(MapView& view, std::string_view text);

} // namespace lumora
