#pragma once

#include "tour/readers/TourReading.h"

namespace lumora {

/// Reads a node's `<hotspots>`: what each one looks like, says, and does when it is clicked.
void ReadPano2VrHotspots(const NodeReading& node, const pugi::xml_node& hotspots);

/// A title or description as it is kept.
std::string HotspotWords(std::string text);

} // namespace lumora
