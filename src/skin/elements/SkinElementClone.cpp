#include "skin/elements/SkinElementClone.h"

#include "state/skin/SkinTriggers.h"
#include "state/tour/NodeState.h"

namespace lumora {

bool SkinElementClone::CloneActive() const {
    if (!currentNode.empty()) return currentNode == NodeState::currentNodeId;
    return !tag.empty() && ("|" + SkinTriggers::data.tags + "|").find("|" + tag + "|") != std::string::npos;
}

void SkinElementClone::SetOnPage(bool on) {
    onPage = on;
    GetObject().SetActive(onPage && nearView);
}

void SkinElementClone::SetNearView(bool near) {
    if (std::exchange(nearView, near) != near) GetObject().SetActive(onPage && nearView);
}

} // namespace lumora
