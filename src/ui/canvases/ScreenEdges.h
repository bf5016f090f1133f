#pragma once

#include "engine/base/Event.h"
#include "engine/base/Maths.h"

namespace lumora {

/// Tools that stand at the edges of a flat screen: whatever opens over the picture stands beside them.
struct ScreenEdges {
    /// What they keep for themselves along the right and the lower edge, in parts of the screen's size.
    static inline glm::vec2 taken{0};
    static inline Event<> onChanged;
    static void Take(glm::vec2 parts) {
        if (std::exchange(taken, parts) != parts) onChanged();
    }
};

} // namespace lumora
