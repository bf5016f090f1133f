#pragma once

#include "engine/scene/Object.h"
#include "foundation/values/Record.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace lumora {

/// The objects below which the things of a node hang. `app` makes these holders once; what a node puts there is
/// destroyed with the node.
class NodeObjects {
    static inline std::vector<Ref<Object>> placed;

public:
    /// The holders for both eyes, for the left and for the right one.
    static inline Ref<Object> DummyBoth, DummyLeft, DummyRight;
    static inline Ref<Object> menuMediaHolder;
    /// The objects that were made for the present node, in their order.
    static constexpr const std::vector<Ref<Object>>& panoObjects = placed;
    /// Code that makes an object for the present node hands it over here, so that it is destroyed when the node goes.
    static void Place(Object& object) { placed.emplace_back(object); }
    static void DestroyPlaced();
    /// All components of this type below the node's objects.
    template <class T> static std::vector<T*> All() {
        std::vector<T*> found;
        for (auto& object : panoObjects)
            if (T* component = object ? object->Get<T>() : nullptr) found.push_back(component);
        return found;
    }
    /// The camera rig that moves between the places of the world, and turns when a node opens.
    static inline Ref<Object> rig;
    /// Areas that an edition shows itself: hotspots whose id contains this word, in any letter case, are handed to the
    /// function.
    static inline std::map<std::string, std::function<void(const Record&)>> claims;
    /// Null for a hotspot that is shown as usual.
    static const std::function<void(const Record&)>* ClaimOn(const Record& hotspot);
};

} // namespace lumora
