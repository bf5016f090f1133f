#pragma once

#include "engine/base/Event.h"
#include "engine/base/Maths.h"

namespace lumora {

/// The room for tools at the edges of a flat screen: things that open over the picture stand beside them.
struct ScreenEdges {
    /// The parts of the screen's width and height that tools take at the right and at the lower edge.
    static inline glm::vec2 taken{0};
    static inline Event<> onChanged;
    static void Take(glm::vec2 parts) {
        if (std::exchange(taken, parts) != parts) onChanged();
    }
};

} // namespace lumora
