#include "engine/ui/PixelGrid.h"

namespace lumora {

std::optional<PixelGrid> PixelGrid::For(const glm::mat4& toCanvas, const glm::mat4& canvasToPixels) {
    auto near = [](float a, float b) { return std::abs(a - b) < 1e-4f; };
    if (!near(toCanvas[0].x, 1) || !near(toCanvas[1].y, 1) || !near(toCanvas[0].y, 0)) return std::nullopt;
    return PixelGrid(canvasToPixels * toCanvas[3], canvasToPixels[0].x);
}

void PixelGrid::Snap(CanvasVertex& vertex) const {
    switch (int(vertex.style.x)) {
    case CanvasVertex::Box:
    case CanvasVertex::Picture: return SnapBox(vertex);
    case CanvasVertex::Letter: return SnapLetter(vertex);
    }
}

void PixelGrid::SnapBox(CanvasVertex& vertex) const {
    glm::vec2 from(vertex.shape), half(vertex.shape.z, vertex.shape.w), middle = glm::vec2(vertex.position) - from;
    glm::vec2 min = Nearest(middle - half), max = glm::max(Nearest(middle + half), min + 1 / scale);
    glm::vec2 newHalf = (max - min) / 2.0f;
    from *= newHalf / half;
    vertex.position = {(min + max) / 2.0f + from, vertex.position.z};
    vertex.shape = {from, newHalf};
    // How far a panel that has just grown to its full size may still be off.
    constexpr float hair = 0.01f;
    if (vertex.style.z > 0) vertex.style.z = std::max(1.0f, std::floor(vertex.style.z * scale + hair)) / scale;
}

/// The line of text lies on the edge of a pixel, and so do the tops of its letters. As usual in fonts, the small
/// letters decide how much all are stretched, and round letters lose their overshoot.
void PixelGrid::SnapLetter(CanvasVertex& vertex) const {
    float line = vertex.shape.y, above = vertex.position.y - line;
    glm::vec4 fit = vertex.second * scale;
    float stretch = fit.w > 4 ? std::floor(fit.w + 0.625f) / fit.w : 1;
    if (fit.z > 4) {
        stretch = std::round(fit.z * stretch) / (fit.y - fit.x);
        above -= vertex.second.x;
    }
    vertex.position.y = Nearest({0, line}).y + above * stretch;
}

} // namespace lumora
