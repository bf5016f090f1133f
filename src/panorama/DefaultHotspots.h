#pragma once

#include "engine/scene/Routine.h"

#include <string>

namespace lumora {

/// Places a node's hotspots around the viewer, as the tour's file lists them. With `skipSkinHotspots`, hotspots that
/// the skin draws itself are left out. Thousands of hotspots take some frames.
Routine CreateDefaultHotspots(std::string nodeId, int nodeSetIndex, bool skipSkinHotspots = false);
/// Places a mark at the viewer's feet that opens the menu, where the tour asks for it or the device has no button for
/// that.
void CreateMenuHotspot(const std::string& nodeId, int nodeSetIndex);

} // namespace lumora
