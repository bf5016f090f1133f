#pragma once

#include "tour/readers/TourReading.h"

namespace lumora {

/// Reads a node's `<hotspots>`: their looks, their texts, and what a click on them does.
void ReadPano2VrHotspots(const NodeReading& node, const pugi::xml_node& hotspots);

/// The words of a text that Pano2VR may have exported as HTML.
std::string AuthoredWords(std::string text);
/// A hotspot's title or description in the form in which it is stored.
std::string HotspotWords(std::string text);

} // namespace lumora
