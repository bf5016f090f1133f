#pragma once

#include <cstdint>

namespace lumora {

/// What the player asks of the program that draws SVG pictures. The places of fonts follow, a line each, then the
/// picture's text. Orders and answers travel on the one socket that is the program's standard input.
struct SvgOrder {
    /// Zeros when only the picture's own size is wanted.
    int32_t width, height;
    uint32_t fontsLength, textLength;
};

/// The program's answer. The pixels follow (red, green, blue, opacity, the bottom row first), or the reason why there
/// are none.
struct SvgAnswer {
    static constexpr uint32_t longestReason = 1000;
    float width, height;
    uint32_t reasonLength;
};

} // namespace lumora
