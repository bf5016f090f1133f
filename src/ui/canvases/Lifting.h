#pragma once

#include "engine/ui/Canvas.h"

namespace lumora {

/// What is dragged is drawn over its neighbours, wherever it stands among them.
inline void LiftOverNeighbours(Object& dragged) {
    auto& lifted = dragged.Add<Canvas>();
    lifted.OverrideSorting(true);
    lifted.sortingLayer = lifted.Outermost().sortingLayer;
    lifted.order = lifted.Outermost().order + 1;
}

inline void PutAmongNeighbours(Object& dragged) {
    if (auto* lifted = dragged.Get<Canvas>()) lifted->Destroy();
}

} // namespace lumora
