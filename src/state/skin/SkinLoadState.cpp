#include "state/skin/SkinLoadState.h"

#include "state/skin/SkinEvents.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinTriggers.h"
#include "state/skin/SkinVariables.h"

namespace lumora {

SkinLoadState::Values SkinLoadState::now;

void SkinLoadState::BeginLoading() {
    now.skinLoading = true;
    now.skinParsed = now.skinLoaded = now.skinLoadingError = false;
}

void SkinLoadState::MarkSkinLoadSettled(bool success) {
    now.skinLoading = false;
    now.skinLoaded = success;
    now.skinLoadingError = !success;
    onSkinLoadSettled();
}

void SkinLoadState::CountVisit(const std::string& node) {
    now.nodesVisited.insert(node);
    // Opening the same node again is no new step on the user's way.
    if (auto& order = now.nodesVisitOrder; order.empty() || order.back() != node) order.push_back(node);
}

void SkinLoadState::SetVisits(std::set<std::string> visited, std::vector<std::string> order) {
    now.nodesVisited = std::move(visited);
    now.nodesVisitOrder = std::move(order);
}

void SkinLoadState::ResetSkin() {
    now = {};
    skinParseRootsTotal = skinParseRootsCreated = skinParseInitTotal = skinParseInitDone = 0;
    skinPath.clear();

    SkinEvents::Reset();
    SkinVariables::Reset();
    SkinPlaceholders::Reset();
    SkinTriggers::data = {};
}

} // namespace lumora
