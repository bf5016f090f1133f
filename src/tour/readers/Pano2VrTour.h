#pragma once

#include "tour/readers/TourReading.h"

namespace lumora {

/// Brings a file that holds a lone `<panorama>` into the form of a tour; false when it holds neither.
bool FixTourXml(pugi::xml_document& document);

/// Reads a Pano2VR tour. Unknown elements and attributes are passed over.
void ReadPano2VrTour(TourReading& reading, const pugi::xml_node& tour, const TourReadOptions& options);

} // namespace lumora
