#include "state/tour/NodeObjects.h"

#include "engine/base/Texts.h"

namespace lumora {

void NodeObjects::DestroyPlaced() {
    // An object that ends may still look at its neighbours.
    for (auto& object : std::exchange(placed, {}))
        if (object) object->Destroy();
}

const std::function<void(const Record&)>* NodeObjects::ClaimOn(const Record& hotspot) {
    if (hotspot["type"] != "Poly") return nullptr;
    for (auto& [word, claim] : claims)
        if (ContainsIgnoringCase(hotspot["id"], word)) return &claim;
    return nullptr;
}

} // namespace lumora
