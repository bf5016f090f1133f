#pragma once

#include "engine/base/Maths.h"

#include <optional>
#include <string>
#include <tuple>

namespace lumora {

struct PointerHit;

/// A point on what has opened in a place. That stands elsewhere for each viewer, and so does the point.
struct SharedPoint {
    /// The path of the part that it is on; empty: it is on none.
    std::string part;
    /// From the part's lower left at 0 to its upper right at 1.
    glm::vec3 place{0};

    static SharedPoint On(const PointerHit& hit);
    /// Where it is on this device; nothing where the part isn't shown, or lies over the screen.
    std::optional<glm::vec3> Here() const;

    static auto Fields(auto& of) { return std::tie(of.part, of.place); }
    bool operator==(const SharedPoint&) const = default;
};

} // namespace lumora
