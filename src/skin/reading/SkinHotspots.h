#pragma once

#include "engine/scene/Routine.h"

#include <string>

namespace lumora {

/// Shows the node's point hotspots for whose skin ids the skin has a template. Thousands take some frames.
Routine CreateSkinHotspots(std::string nodeId, int nodeSetIndex);
/// Shows the node's areas. When there is a skin, all of them belong to it.
Routine CreatePolyHotspots(std::string nodeId);

} // namespace lumora
