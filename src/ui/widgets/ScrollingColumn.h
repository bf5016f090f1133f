#pragma once

#include "engine/ui/Rectangle.h"

#include <string>

namespace lumora {

/// A column as high as its rows. Its parent is the window in which it scrolls, with this name and a bar: that one's
/// LayoutElement tells how high it may be.
Rectangle& AddScrollingColumn(std::string windowName, Rectangle& parent);

/// Makes its window as high as the rows are now, and no higher than this: for a panel that grows with its list. Call it
/// each frame.
void FitScrollingColumn(Rectangle& column, float mostHeight);

} // namespace lumora
