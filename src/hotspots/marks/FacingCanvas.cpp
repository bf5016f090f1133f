#include "hotspots/marks/FacingCanvas.h"

#include "foundation/preferences/Preferences.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/look/DrawingOrder.h"
#include "xr/devices/ScreenUnit.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

/// In a headset: the length of a unit for each metre of distance.
constexpr float unitPerMetre = 0.0016f;

void FaceScreen(Object& canvas, const Camera& camera) {
    const Object& eye = camera.GetObject();
    float depth = std::max(glm::dot(canvas.Position() - eye.Position(), eye.Forward()), camera.nearPlane);
    float pixel = 2 * depth * std::tan(glm::radians(camera.fieldOfView) / 2) / std::max(camera.PixelSize().y, 1.0f);
    canvas.SetRotation(eye.Rotation());
    canvas.SetLocalScale(pixel * PixelsPerUnit(camera));
}

void FaceHead(Object& canvas, const Object& head, float middle, bool rolls) {
    glm::vec3 away = canvas.Position() - head.Position(), direction = Normalised(away);
    if (direction == glm::vec3(0)) return;
    // Far above and below, "upright" depends on the direction in which the viewer has turned.
    float tilt = glm::degrees(std::asin(std::min(std::abs(direction.y), 1.0f)));
    bool steep = tilt > std::min(preferences.hotspotAngleCorrectionThreshold.Get(), 89.0f);
    glm::vec3 up = steep || rolls ? head.Up() : glm::vec3(0, 1, 0);
    glm::quat facing = LookRotation(direction, up);
    // Turning the canvas also moves its middle, each time by less: so this is repeated.
    for (int i = 0; i < 4 && middle != 0; i++)
        facing = LookRotation(direction + facing * glm::vec3(middle * unitPerMetre, 0, 0), up);
    canvas.SetRotation(facing);
    canvas.SetLocalScale(glm::length(away) * unitPerMetre);
}

} // namespace

Rectangle& FacingCanvas::Create(std::string name, Object& parent) {
    Rectangle& place = Canvas::CreateInWorld(std::move(name), {0, 0}, unitPerMetre, &parent);
    DrawingOrder::Put(*place.Get<Canvas>(), DrawingOrder::Mark);
    place.GetObject().Add<FacingCanvas>();
    return place;
}

void FacingCanvas::Face() {
    const Camera* camera = Camera::Main();
    if (!camera) return;
    // On a screen, nobody sees what stands behind the viewer.
    const Object& eye = camera->GetObject();
    if (!XRManager::vrActive && glm::dot(GetObject().Position() - eye.Position(), eye.Forward()) < 0) return;
    // While the viewer is in the menu, the node is too far away to be drawn, and pointers must not meet it either.
    Get<Canvas>()->SetEnabled(glm::distance(GetObject().Position(), camera->GetObject().Position()) < camera->farPlane);
    XRManager::vrActive ? FaceHead(GetObject(), camera->GetObject(), middle * scale, rollsWithHead)
                        : FaceScreen(GetObject(), *camera);
    if (scale != 1) GetObject().SetLocalScale(GetObject().LocalScale() * scale);
}

std::optional<Rect> FacingCanvas::View() const {
    const Camera* camera = Camera::Main();
    if (!camera || XRManager::vrActive) return {};
    glm::vec3 seen = camera->WorldToScreen(GetObject().Position());
    if (seen.z <= 0) return {};
    float unit = PixelsPerUnit(*camera) * scale;
    glm::vec2 pixels = camera->PixelSize(), taken = ScreenEdges::taken * pixels;
    return Rect{(glm::vec2(0, taken.y) - glm::vec2(seen)) / unit, (pixels - taken) / unit};
}

std::optional<Rect> FacingCanvas::Sight() const {
    // In degrees. To look down is easier than to look up.
    constexpr Rect easilySeen{{-30, -30}, {60, 50}};
    const Camera* camera = Camera::Main();
    if (!camera || !XRManager::vrActive) return View();
    const Object& head = camera->GetObject();
    glm::vec3 way = glm::inverse(head.Rotation()) * (GetObject().Position() - head.Position());
    glm::vec2 angle(std::atan2(way.x, way.z), std::atan2(way.y, glm::length(glm::vec2(way.x, way.z))));
    float unit = glm::degrees(unitPerMetre) * scale;
    return Rect{(easilySeen.min - glm::degrees(angle)) / unit, easilySeen.size / unit};
}

} // namespace lumora
