#pragma once

#include "tour/readers/TourReading.h"

namespace lumora {

/// What a scene has instead of a cube: "flat scenes", "video spheres" and so on. Empty when that is not known.
std::string_view KrpanoKindNotShown(const pugi::xml_node& scene);
/// Reads the cube of a krpano scene, as six pictures or in tiles; false when the scene has none.
bool ReadKrpanoImages(const NodeReading& node, const pugi::xml_node& scene);
/// Makes a node of a stereo scene show one eye: 0 or 1.
void ChooseKrpanoEye(TourData& tour, const std::string& nodeId, size_t eye);

} // namespace lumora
