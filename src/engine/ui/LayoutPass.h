#pragma once

#include "engine/ui/Layout.h"
#include "engine/ui/Rectangle.h"

#include <vector>

namespace lumora {

/// Brings the parts of the interface that have changed into their places.
class LayoutPass {
public:
    /// For the next pass; once is enough.
    static void Queue(Rectangle& changed);
    /// Lays out what is queued, and tells those whose size is new.
    static void Run();
    /// The same now, for everything below this one, and for the groups above that hold it.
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
