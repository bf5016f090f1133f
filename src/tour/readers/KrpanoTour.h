#pragma once

#include "tour/readers/TourReading.h"

namespace lumora {

/// Reads a krpano tour into the records that a Pano2VR tour gives. Scenes whose pictures come once for headsets and
/// once for flat screens show those for headsets.
void ReadKrpanoTour(TourReading& reading, const std::vector<pugi::xml_node>& files, const TourReadOptions& options);

} // namespace lumora
