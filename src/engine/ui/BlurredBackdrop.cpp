/*
 * Paints a rectangle as a single quad whose blur, corner radii and box reach the shader through
 * the material.
 */
#include "engine/ui/BlurredBackdrop.h"

namespace lumora {

BlurredBackdrop::BlurredBackdrop() { pointerTarget = false; }

void BlurredBackdrop::SetLook(float blur, glm::vec4 radii) {
    material->Set("_BlurBehind", blur);
    material->Set("_Radii", radii);
}

void BlurredBackdrop::Paint(CanvasPainter& painter) {
    const Rect& place = Place().Local();
    // An empty place adds no mesh.
    if (place.size.x <= 0 || place.size.y <= 0) return;
    glm::vec2 low = place.min, high = place.Max();
    // Centre and half the size: from (0, 0) to (100, 40) this is (50, 20, 50, 20).
    material->Set("_Box", glm::vec4(place.Centre(), place.size / 2.0f));
    Mesh::Data quad{.attributes = {2},
                    .vertices = {low.x, low.y, low.x, high.y, high.x, high.y, high.x, low.y},
                    .indices = {0, 1, 2, 0, 2, 3}};
    painter.AddMesh(std::make_shared<Mesh>(std::move(quad)), material, tint);
}

} // namespace lumora
