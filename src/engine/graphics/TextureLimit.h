#pragma once

namespace lumora {

/// The most pixels that the graphics card takes on one side of a picture; 0 without a display.
int LargestTextureSide();

} // namespace lumora
