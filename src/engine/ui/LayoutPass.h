#pragma once

#include "engine/ui/Layout.h"
#include "engine/ui/Rectangle.h"

#include <vector>

namespace lumora {

/// Brings the parts of the interface that have changed into their places.
class LayoutPass {
public:
    /// Adds a rectangle to the next pass, once however often it changes.
    static void Queue(Rectangle& changed);
    /// Lays out what is queued, and tells the rectangles whose size has changed.
    static void Run();
    /// Lays out everything below this rectangle at once, and the groups above that hold it.
    static void RunBelow(Rectangle& top);

private:
    static std::vector<Ref<Rectangle>> TakeRoots();
    static void MarkAll(Rectangle& rectangle);
    static Rectangle& RootOf(Rectangle& changed);
    static void LayOut(Rectangle& root);
    static void Arrange(Rectangle& rectangle, int axis);
    static void Settle(Rectangle& rectangle, std::vector<Ref<Rectangle>>& resized);

    static inline std::vector<Ref<Rectangle>> queue;
    static inline bool running = false;
};

} // namespace lumora
