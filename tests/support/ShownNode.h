#pragma once

#include "state/tour/NodeState.h"

namespace lumora {

/// The viewer stands in this node, for a test that has no node loader.
inline void StandIn(const std::string& node) {
    NodeState::Begin(node, 0);
    NodeState::ShowTiles();
    NodeState::Open();
    NodeState::Complete();
}

} // namespace lumora
