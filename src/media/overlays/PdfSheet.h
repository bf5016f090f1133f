#pragma once

#include <cstdint>

namespace lumora {

/// How the file begins through which the player and the program that draws a page speak. The pixels follow: red, green,
/// blue, opacity, the bottom row first.
struct PdfSheet {
    static constexpr int longestSide = 1600;
    /// What the player wants, counted from 0.
    int32_t page = 0;
    /// The answer; zeros for what can't be had.
    int32_t pageCount = 0, width = 0, height = 0;
};

} // namespace lumora
