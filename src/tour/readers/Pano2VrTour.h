#pragma once

#include "tour/readers/TourReading.h"

namespace lumora {

/// Turns a file with a single `<panorama>` into the form of a tour; false when the file holds neither.
bool FixTourXml(pugi::xml_document& document);

/// Reads a Pano2VR tour. Unknown elements and attributes are ignored.
void ReadPano2VrTour(TourReading& reading, const pugi::xml_node& tour, const TourReadOptions& options);

} // namespace lumora
