#pragma once

#include "engine/scene/Routine.h"

#include <string>

namespace lumora {

/// Shows those points of a node for whose skin id the skin has a template. Thousands take some frames.
Routine CreateSkinHotspots(std::string nodeId, int nodeSetIndex);
/// Its areas, which all belong to the skin when there is one.
Routine CreatePolyHotspots(std::string nodeId);

} // namespace lumora
