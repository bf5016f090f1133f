#pragma once

#include "engine/ui/CanvasPainter.h"

#include <optional>

namespace lumora {

/// Puts edges and lines of text onto whole pixels, so that an upright interface on a screen is sharp at every size of
/// the window.
class PixelGrid {
public:
    /// The grid for a graphic that stands `toCanvas` on a canvas over the screen. None when the graphic is turned or
    /// grows, since it would tremble.
    static std::optional<PixelGrid> For(const glm::mat4& toCanvas, const glm::mat4& canvasToPixels);
    void Snap(CanvasVertex& vertex) const;

private:
    PixelGrid(glm::vec2 origin, float scale) : origin(origin), scale(scale) {}
    glm::vec2 Nearest(glm::vec2 point) const { return (glm::round(origin + point * scale) - origin) / scale; }
    void SnapBox(CanvasVertex& vertex) const;
    void SnapLetter(CanvasVertex& vertex) const;

    /// The pixel where the graphic's own origin lies.
    glm::vec2 origin;
    float scale;
};

} // namespace lumora
