#include "state/tour/NodeState.h"

#include <fmt/format.h>

namespace lumora {

NodeState::Values NodeState::now;

void NodeState::Begin(const std::string& node, int nodeSet, const std::string& previousNode,
                      const std::string& targetPan, bool cameBack) {
    now.nodeToLoad = now.currentNodeId = node;
    now.currentNodeSetIndex = nodeSet;
    now.currentTourNode = fmt::format("{}|{}", node, nodeSet);
    now.previousTourNode = previousNode;
    now.targetNodePan = targetPan;
    now.cameBack = cameBack;
    now.panoramaVideo = false;
    now.nodesLoading = true;
}

void NodeState::ForgetTiles() {
    now.texturesLoaded = now.extrasLoaded = false;
    now.totalImages = now.imagesLoaded = now.imagesLoadErrors = now.imagesLoadFixes = 0;
    now.imagesLoadError.clear();
}

void NodeState::TileFailed(const std::string& reason) {
    now.imagesLoadError = reason;
    now.imagesLoaded++;
    now.imagesLoadErrors++;
}

void NodeState::Open() {
    now.nodeToLoad.clear();
    now.targetNodePan.clear();
    now.nodesLoading = false;
}

void NodeState::Isolate(Object& medium, bool away) {
    now.mediaPlayingIsolated = true;
    now.mediaPlayingIsolatedObj = medium;
    now.positionAway = away;
}

void NodeState::EndIsolation(const Object* medium) {
    const Object* alone = now.mediaPlayingIsolatedObj.Get();
    if (alone && alone != medium) return;
    now.mediaPlayingIsolated = now.positionAway = false;
    now.mediaPlayingIsolatedObj = {};
}

void NodeState::Reset() {
    now = {};
    currentRigPanTour = 0;
}

} // namespace lumora
