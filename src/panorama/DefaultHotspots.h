#pragma once

#include "engine/scene/Routine.h"
#include "foundation/values/Record.h"

#include <string>

namespace lumora {

class HotspotVR;

/// Places a node's hotspots around the viewer, as the tour's file lists them. With `skipSkinHotspots`, hotspots that
/// the skin draws itself are left out. Thousands of hotspots take some frames.
Routine CreateDefaultHotspots(std::string nodeId, int nodeSetIndex, bool skipSkinHotspots = false);
/// Places a single hotspot around the viewer. `index` tells it from others of the same name.
HotspotVR& CreateHotspot(const Record& record, size_t index, const std::string& nodeId, int nodeSetIndex);

} // namespace lumora
