#pragma once

#include "engine/ui/Canvas.h"

namespace lumora {

/// Draws a dragged object over its neighbours, wherever it is among them.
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
