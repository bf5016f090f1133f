#include "state/tour/NodeObjects.h"

#include "engine/base/Texts.h"

namespace lumora {

const std::function<void(const Record&)>* NodeObjects::ClaimOn(const Record& hotspot) {
    if (hotspot["type"] != "Poly") return nullptr;
    for (auto& [word, claim] : claims)
        if (ContainsIgnoringCase(hotspot["id"], word)) return &claim;
    return nullptr;
}

} // namespace lumora
