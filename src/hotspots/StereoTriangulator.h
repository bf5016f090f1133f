#pragma once

#include "foundation/values/Record.h"

#include <optional>
#include <string>

namespace lumora {

/// Where each eye has a node of its own, a hotspot is written twice, a little apart: that tells how far away it is.
class StereoTriangulator {
public:
    /// Metres between the viewer's eyes. Measured once.
    static float GetIPD();

    /// The index of the same hotspot among those of the other eye's node: it leads to the same place, from nearly the
    /// same direction.
    static std::optional<size_t> FindMatchingHotspot(const Record& hotspot, const std::string& otherNodeId);

    struct Place {
        /// Degrees and metres; distance 0: too far to tell.
        float pan = 0, tilt = 0, distance = 0;
    };
    static Place Triangulate(float panL, float tiltL, float panR, float tiltR, float ipd);

    /// Empty where both eyes see one node.
    static std::string OtherEyeNode(const std::string& nodeId, int nodeSetIndex);
    /// Where a hotspot is shown: between the left eye's and the right eye's direction, as deep as they tell, but
    /// neither at the viewer's nose nor in the picture.
    static Place StereoPlace(Place left, std::optional<Place> right);
};

} // namespace lumora
