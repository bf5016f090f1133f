#pragma once

#include "state/tour/NodeState.h"

namespace lumora {

/// Keeps its object, and what an edition hangs below it, turned to the north of the node that is shown.
class PanoramaNorthAnchor : public Component {
public:
    void Update() override { GetObject().SetRotation(Euler(0, NodeState::currentNorthPan, 0)); }
};

} // namespace lumora
