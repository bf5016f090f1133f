#pragma once

#include "engine/scene/Object.h"

#include <set>
#include <string>
#include <vector>

namespace lumora {

/// Where the things of a node hang. `app` makes the holders once; what a node puts there dies with the node.
struct NodeObjects {
    /// For both eyes, and for one each.
    static inline Ref<Object> DummyBoth, DummyLeft, DummyRight;
    static inline Ref<Object> menuMediaHolder;
    /// What was placed for the node that is shown, in this order: whoever places something adds it here, and it is
    /// destroyed when the node goes.
    static inline std::vector<Ref<Object>> panoObjects;
    /// This component of all that have one.
    template <class T> static std::vector<T*> All() {
        std::vector<T*> found;
        for (auto& object : panoObjects)
            if (T* component = object ? object->Get<T>() : nullptr) found.push_back(component);
        return found;
    }
    /// The camera rig that moves between the places of the world, and turns when a node opens.
    static inline Ref<Object> rig;
    /// Hotspots that an edition shows itself.
    static inline std::set<std::string> claimedIds;
};

} // namespace lumora
