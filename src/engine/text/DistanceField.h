#pragma once

#include <cstdint>
#include <vector>

typedef struct FT_Outline_ FT_Outline;

namespace lumora {

/// A picture of a letter, top row first, and where its upper left corner lies from the letter's origin.
struct GlyphBitmap {
    int width = 0, height = 0, left = 0, top = 0;
    std::vector<uint8_t> pixels;
};

/// How far each pixel's middle lies from the edge of an outline: 128 at the edge, 255 `spread` pixels inside, 0 as many
/// outside. `scale` is the size of the outline's unit in pixels. Takes about 0.1 ms.
GlyphBitmap DistanceField(const FT_Outline& outline, float scale, int spread);

} // namespace lumora
