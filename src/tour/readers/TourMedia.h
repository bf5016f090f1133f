#pragma once

#include "tour/readers/TourReading.h"

namespace lumora {

/// Reads the media of a node: web elements, lens flares, pictures, films and sounds.
void ReadNodeMedia(const NodeReading& node, const pugi::xml_node& media);
/// Reads the sounds that play in the whole tour.
void ReadTourSounds(TourReading& reading, const pugi::xml_node& media);

} // namespace lumora
