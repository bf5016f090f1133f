#pragma once

#include "tour/readers/TourReading.h"

namespace lumora {

/// Reads a krpano tour into the same records as a Pano2VR tour. When a scene has separate pictures for headsets and for
/// flat screens, those for headsets are used.
void ReadKrpanoTour(TourReading& reading, const std::vector<pugi::xml_node>& files, const TourReadOptions& options);

} // namespace lumora
