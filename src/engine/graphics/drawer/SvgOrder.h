#pragma once

#include <cstdint>

namespace lumora {

/// A request to the program that draws SVG pictures. It is followed by the paths of fonts, one a line, and the
/// picture's text. Requests and answers use the same socket, which is the program's standard input.
struct SvgOrder {
    /// Both are 0 when only the picture's own size is wanted.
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
