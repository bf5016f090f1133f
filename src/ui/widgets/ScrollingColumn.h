#pragma once

#include "engine/ui/Rectangle.h"

#include <string>

namespace lumora {

/// Adds a column as high as its rows. Its parent is the window in which it scrolls, with this name and a bar: the
/// window's LayoutElement says how high it may be.
Rectangle& AddScrollingColumn(std::string windowName, Rectangle& parent);

/// Makes the column's window as high as the rows are now, up to `mostHeight`: for a panel that grows with its list.
/// Call this each frame.
void FitScrollingColumn(Rectangle& column, float mostHeight);

} // namespace lumora
