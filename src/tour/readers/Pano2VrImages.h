#pragma once

#include "tour/readers/TourReading.h"

namespace lumora {

/// Reads a node's `<input>`: its cube as six pictures or in tiles of several resolutions, for one eye or both, and a
/// film that replaces the cube.
void ReadPano2VrInput(const NodeReading& node, const pugi::xml_node& input);
/// Reads the 3D model that stands in a node.
void ReadPano2VrModel(const NodeReading& node, const pugi::xml_node& model);

/// Also stores the levels under their keys: "input_level0width" and so on.
void StoreLevels(Record& node, const TileLevels& levels);

} // namespace lumora
