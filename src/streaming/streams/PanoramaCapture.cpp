/*
 * Renders six square views around a camera and blits them through one material into a panorama.
 * Draw borrows the camera itself, so it saves the rotation, target and projection first and
 * restores them after the last view.
 */
#include "streaming/streams/PanoramaCapture.h"

#include "engine/graphics/Renderer.h"

namespace lumora {

PanoramaCapture::PanoramaCapture(int faceSize) {
    for (auto& face : faces) face = std::make_shared<RenderTarget>(faceSize, faceSize);
}

void PanoramaCapture::Draw(Camera& camera, RenderTarget& into) {
    Object& object = camera.GetObject();
    glm::quat before = object.Rotation();
    // Only the heading is used, so a tilted camera still gives a level panorama. With a heading of
    // 30 degrees, the right view looks towards 120.
    float front = EulerAngles(before).y;
    auto target = std::exchange(camera.target, nullptr);
    float aspect = camera.aspect, fieldOfView = camera.fieldOfView;
    glm::vec2 shift = camera.shift;
    // This replaces the projection, which is why aspect, field of view and shift were saved above.
    camera.SetWindow({{-1, -1}, {2, 2}});
    // Front, right, back, left, up, down: the shader uses the same order.
    constexpr std::array<glm::vec2, 6> directions{{{0, 0}, {0, 90}, {0, 180}, {0, 270}, {-90, 0}, {90, 0}}};
    for (size_t i = 0; i < faces.size(); i++) {
        object.SetRotation(Euler(directions[i].x, front + directions[i].y, 0));
        camera.target = faces[i];
        camera.Render();
        around.Set(fmt::format("_Face{}", i), faces[i]->Picture());
    }
    object.SetRotation(before);
    camera.target = std::move(target);
    camera.aspect = aspect;
    camera.fieldOfView = fieldOfView;
    camera.shift = shift;
    Renderer::Blit(nullptr, into, around);
}

} // namespace lumora
