#pragma once

#include "state/tour/NodeState.h"

namespace lumora {

/// Keeps its object, and whatever an edition puts below it, turned to the north of the present node.
class PanoramaNorthAnchor : public Component {
public:
    void Update() override { GetObject().SetRotation(Euler(0, NodeState::currentNorthPan, 0)); }
};

} // namespace lumora
