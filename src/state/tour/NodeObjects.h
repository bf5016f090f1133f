#pragma once

#include "engine/scene/Object.h"
#include "foundation/values/Record.h"

#include <functional>
#include <map>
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
    /// Areas that an edition shows itself: those whose id has this word, in whatever case, are handed over.
    static inline std::map<std::string, std::function<void(const Record&)>> claims;
    /// Null for one that is shown as usual.
    static const std::function<void(const Record&)>* ClaimOn(const Record& hotspot);
};

} // namespace lumora
