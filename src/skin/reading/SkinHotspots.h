#pragma once

#include <string>

namespace lumora {

/// Shows those points of a node for whose skin id the skin has a template.
void CreateSkinHotspots(const std::string& nodeId, int nodeSetIndex);
/// Its areas, which all belong to the skin when there is one.
void CreatePolyHotspots(const std::string& nodeId);

} // namespace lumora
