#pragma once

#include "engine/ui/Rectangle.h"

#include <string>

namespace lumora {

/// A column as high as its rows. Its parent is the window in which it scrolls, with this name: that one's LayoutElement
/// tells how high it may be.
Rectangle& AddScrollingColumn(std::string windowName, Rectangle& parent);

} // namespace lumora
