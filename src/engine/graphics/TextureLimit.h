#pragma once

namespace lumora {

/// Pixels that the graphics card takes on a side of a picture; 0 without a display.
int LargestTextureSide();

} // namespace lumora
