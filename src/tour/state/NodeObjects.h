#pragma once

#include "engine/graphics/Material.h"
#include "engine/scene/Object.h"

#include <set>
#include <string>
#include <unordered_map>

namespace lumora {

/// Where the things of a node hang. `app` makes the holders once; what a node puts there dies with the node.
struct NodeObjects {
    /// For both eyes, and for one each.
    static inline Ref<Object> DummyBoth, DummyLeft, DummyRight;
    static inline Ref<Object> menuMediaHolder;
    /// The camera rig that moves between the places of the world, and turns when a node opens.
    static inline Ref<Object> rig;
    static inline std::unordered_map<std::string, MaterialPtr> hotspotNodeMaterials;
    /// Hotspots that an edition shows itself.
    static inline std::set<std::string> claimedIds;
};

} // namespace lumora
