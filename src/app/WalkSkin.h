#pragma once

#include "skin/elements/SkinElement.h"

#include <functional>
#include <string>
#include <vector>

namespace lumora {

// What a walk does with the hotspots that a tour's skin shows.

/// Those of the shown node that do more on a click than lead elsewhere.
std::vector<std::string> SkinHotspotsThatShowMore();
/// Turns to it, presses it, and waits for what comes. Then takes a picture, if `onShown` does, and presses whatever
/// puts that away again.
Routine PressSkinHotspot(std::string hotspotId, std::function<Routine(bool shown)> onShown, double timeout);

} // namespace lumora
