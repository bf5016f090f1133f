#pragma once

#include <string>

namespace lumora {

/// Places a node's hotspots around the viewer, as the tour's file lists them. With `skipSkinHotspots` only those for
/// which the skin has no look of its own.
void CreateDefaultHotspots(const std::string& nodeId, int nodeSetIndex, bool skipSkinHotspots = false);

} // namespace lumora
