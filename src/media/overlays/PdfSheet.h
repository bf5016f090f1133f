#pragma once

#include <cstdint>

namespace lumora {

/// The start of the file through which the player and the program that draws a page communicate. The pixels follow it:
/// red, green, blue, opacity, the bottom row first.
struct PdfSheet {
    static constexpr int longestSide = 1600;
    /// The page that the player wants, counted from 0.
    int32_t page = 0;
    /// How much larger than usual the page is drawn, and which part of that: the pixel at its upper left, and its size.
    /// -1: all.
    float zoom = 1;
    int32_t left = -1, top = -1, partWidth = -1, partHeight = -1;
    /// The answer; zeros when the page can't be drawn.
    int32_t pageCount = 0, width = 0, height = 0;
    /// 1: the document opens only with a password.
    int32_t locked = 0;
};

} // namespace lumora
