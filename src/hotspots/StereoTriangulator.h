#pragma once

#include "foundation/values/Record.h"

#include <optional>
#include <string>

namespace lumora {

/// Finds out how far away a hotspot is. Where each eye has a node of its own, the hotspot is written twice, in slightly
/// different directions.
class StereoTriangulator {
public:
    /// The distance between the viewer's eyes in metres, measured once.
    static float GetIPD();

    /// Finds the same hotspot in the other eye's node: it leads to the same place, from nearly the same direction.
    /// Returns its index there.
    static std::optional<size_t> FindMatchingHotspot(const Record& hotspot, const std::string& otherNodeId);

    struct Place {
        /// In degrees and metres; distance 0: too far to tell.
        float pan = 0, tilt = 0, distance = 0;
    };
    /// Where the tour's file puts the hotspot of this node.
    static Place WrittenPlace(const Record& hotspot, const std::string& nodeId);
    static Place Triangulate(float panL, float tiltL, float panR, float tiltR, float ipd);

    /// The other eye's node; empty when both eyes see the same one.
    static std::string OtherEyeNode(const std::string& nodeId, int nodeSetIndex);
    /// Where a hotspot is shown: between the directions of the left and the right eye, at the distance that follows
    /// from them, but neither too close to the viewer nor behind the panorama.
    static Place StereoPlace(Place left, std::optional<Place> right);
};

} // namespace lumora
