#pragma once

#include "engine/graphics/Drawable.h"

#include <functional>

namespace lumora {

/// Makes few draw items of many that need the same things of the graphics card. To announce a thing takes longer than
/// to draw it when it is small, and a place may have thousands of marks, a skin thousands of elements.
class JoinedItems {
public:
    /// Joins what may be joined of these items, which are in the order of drawing. Things that cover each other keep
    /// their order. `placeOf` tells which part of the view an item can reach, from 0 to 1. The new items stay until the
    /// next frame begins.
    static void Join(std::vector<const DrawItem*>& items, glm::vec3 eye,
                     const std::function<Rect(const DrawItem&)>& placeOf);
    static void BeginFrame();
};

} // namespace lumora
