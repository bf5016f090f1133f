#pragma once

#include "engine/graphics/Image.h"

#include <stop_token>

namespace lumora {

/// SVG pictures are drawn by a program of its own, since some make the renderer crash or work for ever: that costs the
/// picture and nothing else. All of these throw std::runtime_error with the reason, and may be called by any thread.
struct Svg {
    /// What the picture's view box says, else its width and height.
    static glm::vec2 ReadSize(std::string_view svg, std::stop_token stop = {});
    /// Draws a picture at this size. It can name nothing outside itself.
    static Image Draw(std::string_view svg, int width, int height, std::stop_token stop = {});
    /// Font files and folders of them that texts in pictures may use, beside the system's fonts.
    static void UseFonts(std::vector<std::string> places);
};

} // namespace lumora
