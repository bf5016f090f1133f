#pragma once

#include "engine/base/Maths.h"

#include <string_view>
#include <vector>

namespace lumora {

/// In degrees, as tours count them.
struct PolygonCorner {
    float tilt = 0, pan = 0;
    bool operator==(const PolygonCorner&) const = default;
};

/// The corners in a hotspot's "vertices": "tilt|pan|" each for the type "vertex", "pan|tilt" for "polystring". Throws
/// std::runtime_error with the reason.
std::vector<PolygonCorner> CollectVertices(std::string_view text, std::string_view polyType);

/// An area on a sphere around the origin. No side of a triangle and no step of the outline spans more than 10 degrees.
struct PolygonGeometry {
    /// An outline that crosses itself is filled in part. Throws std::runtime_error without corners, or with too many.
    PolygonGeometry(std::vector<PolygonCorner> corners, float radius);

    /// Three points for each triangle.
    std::vector<glm::vec3> triangles;
    /// The points run along great circles; the last one is joined to the first.
    std::vector<glm::vec3> outline;
};

} // namespace lumora
