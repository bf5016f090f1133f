#pragma once

#include "engine/graphics/Image.h"

#include <stop_token>

namespace lumora {

/// Draws SVG pictures in a separate program, since some of them crash the renderer or keep it busy forever. So a bad
/// file does no other harm. All functions throw std::runtime_error with the reason, and may be called on any thread.
struct Svg {
    /// The size of the picture's view box, or else its width and height.
    static glm::vec2 ReadSize(std::string_view svg, std::stop_token stop = {});
    /// Draws a picture at this size. The picture can't refer to other files.
    static Image Draw(std::string_view svg, int width, int height, std::stop_token stop = {});
    /// Sets the font files and folders that texts in pictures may use, in addition to the system's fonts.
    static void UseFonts(std::vector<std::string> places);
};

} // namespace lumora
