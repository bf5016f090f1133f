#pragma once

#include "engine/base/Ref.h"
#include "engine/ui/Rectangle.h"

#include <vector>

namespace lumora {

/// Where a flat screen has room for one of the player's own controls: beside the tour's skin, and beside the controls
/// that chose before it.
class ScreenRoom {
public:
    /// Call this once for each such control, where it is built. The later ones make way for the earlier ones.
    static void Add(Rectangle& control);

    /// Looks at what is taken now. Hotspots, which move, do not count, nor do elements that only tint the view.
    explicit ScreenRoom(const Rectangle& control);
    /// Whether nothing touches a place within `screen`, a whole canvas on the screen, or comes close to it.
    bool IsFree(const Rectangle& screen, const Rect& place) const;

private:
    void TakeSkin();

    static inline std::vector<Ref<Rectangle>> controls;
    /// In pixels.
    std::vector<Rect> taken;
};

} // namespace lumora
