#pragma once

#include "engine/scene/Routine.h"
#include "foundation/values/Record.h"

#include <string>

namespace lumora {

/// Whether the skin shows this point hotspot: it has a template for its skin id, in which a question can be answered.
/// All others get the player's own marks.
bool IsDrawnBySkin(const Record& hotspot);
/// Shows the node's point hotspots that the skin draws. Thousands take some frames.
Routine CreateSkinHotspots(std::string nodeId, int nodeSetIndex);
/// Shows the node's areas. When there is a skin, all of them belong to it.
Routine CreatePolyHotspots(std::string nodeId);

} // namespace lumora
