#pragma once

#include <cstdint>
#include <vector>

typedef struct FT_GlyphSlotRec_* FT_GlyphSlot;

namespace lumora {

/// A picture of a letter, top row first, and where its upper left corner lies from the letter's origin.
struct GlyphBitmap {
    int width = 0, height = 0, left = 0, top = 0;
    std::vector<uint8_t> pixels;
};

/// How far each pixel lies from the edge of a letter that is drawn in 256 greys: 128 at the edge, 255 `spread` pixels
/// inside. Exact to a part of a pixel.
GlyphBitmap DistanceField(const FT_GlyphSlot slot, int spread);
/// Half as wide and high; the origin stays between the same pixels.
GlyphBitmap Halved(const GlyphBitmap& source, int channels);

} // namespace lumora
