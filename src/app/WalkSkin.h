#pragma once

#include "skin/elements/SkinElement.h"

#include <functional>
#include <string>
#include <vector>

namespace lumora {

// How a walk uses the hotspots that a tour's skin shows.

/// The skin's hotspots in the present node on which a click does more than lead elsewhere.
std::vector<std::string> SkinHotspotsThatShowMore();
/// Turns to the hotspot, presses it, and waits for the result. Then `onShown` may take a picture, and the new parts are
/// closed again.
Routine PressSkinHotspot(std::string hotspotId, std::function<Routine(bool shown)> onShown, double timeout);

} // namespace lumora
