#pragma once

#include "engine/ui/Rectangle.h"

namespace lumora {

/// The white ring that shows where the keys are.
class KeyRing {
public:
    /// How far the ring reaches beyond the rectangle.
    static constexpr float outside = 6;
    /// Adds a ring a little outside a rectangle with these corners.
    static Object& AddTo(Object& widget, float radius);
    /// Moves this ring around the selected object, unless that has a ring of its own. Call this each frame.
    void Follow();

private:
    Ref<Object> ring;
};

} // namespace lumora
