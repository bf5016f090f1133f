/*
 * Keeps a roster of the enabled cameras, draws what each one sees, and converts between places in
 * the world and pixels. Window, the rectangle seen one metre ahead, is the common ground:
 * WorldToScreen and ScreenToWorld divide and multiply by it, and ProjectionMatrix expresses the
 * same field of view and shift as a matrix. A change to one of them has to be made in the others
 * too.
 */
#include "engine/graphics/Camera.h"

#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/Roster.h"

namespace lumora {

// The roster is made at first use, so it does not depend on the order in which static objects of
// other files are set up.
static Roster<Camera>& Cameras() {
    static Roster<Camera> cameras;
    return cameras;
}

void Camera::OnEnable() { Cameras().Join(*this); }
void Camera::OnDisable() { Cameras().Leave(*this); }

Camera* Camera::Main() {
    Camera* main = nullptr;
    Cameras().ForEach([&main](Camera& camera) {
        if (!main && camera.GetObject().tag == "MainCamera") main = &camera;
    });
    return main;
}

std::vector<Ref<Camera>> Camera::ByDepth() {
    std::vector<Ref<Camera>> sorted;
    Cameras().ForEach([&sorted](Camera& camera) { sorted.emplace_back(camera); });
    // Cameras of equal depth keep their order in the roster, so they do not swap places between
    // frames on account of the sort.
    std::stable_sort(sorted.begin(), sorted.end(), [](auto& a, auto& b) { return a->depth < b->depth; });
    return sorted;
}

void Camera::Render() {
    // A mirroring camera leaves here and raises none of the three events.
    if (mirrors) return Renderer::Mirror(*mirrors, *this);
    // Raised before the list is collected, so that what the handlers change still shows in this
    // picture.
    beforeRender();
    DrawList list;
    Drawable::CollectAll(*this, list);
    Renderer::Draw(*this, list);
    overlay();
    afterRender();
}

static glm::vec2 TargetSize(const Camera& camera) { return camera.target ? camera.target->Size() : Display::Size(); }

glm::vec2 Camera::PixelSize() const { return TargetSize(*this) * viewport.size; }

float Camera::Aspect() const {
    if (aspect > 0) return aspect;
    glm::vec2 size = PixelSize();
    return size.y > 0 ? size.x / size.y : 1;
}

Rect Camera::Window() const {
    // With 90 degrees and an aspect of 2, half is (2, 1), and the window measures 4 by 2 metres.
    glm::vec2 half = std::tan(glm::radians(fieldOfView) / 2) * glm::vec2(Aspect(), 1);
    return {shift - half, 2.0f * half};
}

void Camera::SetWindow(const Rect& window) {
    // The reverse of Window: a height of 2 gives 2 * atan(1), which is 90 degrees. The height must
    // not be 0, as the aspect divides by it.
    fieldOfView = glm::degrees(2 * std::atan(window.size.y / 2));
    aspect = window.size.x / window.size.y;
    shift = window.Centre();
}

glm::mat4 Camera::RotationMatrix() const { return glm::mat4_cast(glm::conjugate(GetObject().Rotation())); }
// The shift by the position is applied to a point first and the rotation after it.
glm::mat4 Camera::ViewMatrix() const { return glm::translate(RotationMatrix(), -GetObject().Position()); }
glm::mat4 Camera::ProjectionMatrix() const {
    glm::mat4 projection = glm::perspective(glm::radians(fieldOfView), Aspect(), nearPlane, farPlane);
    // Takes shift times the depth from x and y before the division by depth, so a point at `shift`
    // one metre ahead lands in the middle.
    for (int axis : {0, 1}) projection[2][axis] = -shift[axis] * projection[axis][axis];
    return projection;
}

glm::mat4 Camera::ToPixels() const {
    glm::vec2 half = PixelSize() / 2.0f, middle = viewport.min * TargetSize(*this) + half;
    glm::mat4 pixels = glm::translate(glm::mat4(1), glm::vec3(middle, 0));
    // The scale of 0 flattens the depth. For a view of 800 by 600 at the corner, x from -1 to 1
    // becomes 0 to 800 after the division by w.
    return glm::scale(pixels, glm::vec3(half, 0)) * ProjectionMatrix() * ViewMatrix();
}

glm::vec3 Camera::WorldToScreen(glm::vec3 point) const {
    glm::vec3 seen = glm::conjugate(GetObject().Rotation()) * (point - GetObject().Position());
    // Keeps the division finite for points beside the camera. The result still carries the true z,
    // by which callers can tell points behind it.
    float distance = std::abs(seen.z) < 1e-6f ? 1e-6f : seen.z;
    glm::vec2 place = (glm::vec2(seen) / distance - shift) / Window().size;
    return {viewport.min * TargetSize(*this) + (place + 0.5f) * PixelSize(), seen.z};
}

/// What a pixel shows one metre ahead, as the camera sees it.
static glm::vec3 SeenAhead(const Camera& camera, glm::vec2 pixel) {
    glm::vec2 place = (pixel - camera.viewport.min * TargetSize(camera)) / camera.PixelSize() - 0.5f;
    return {camera.shift + place * camera.Window().size, 1};
}

glm::vec3 Camera::ScreenToWorld(glm::vec2 pixel, float distance) const {
    // SeenAhead has z = 1, so `distance` counts along the view direction and not along the slanted
    // line to the point.
    return GetObject().Position() + GetObject().Rotation() * (SeenAhead(*this, pixel) * distance);
}

Ray Camera::ScreenRay(glm::vec2 pixel) const {
    // The ray is not computed from two points in the world: far from the world's middle they would be too coarse.
    return {ScreenToWorld(pixel, nearPlane), Normalised(GetObject().Rotation() * SeenAhead(*this, pixel))};
}

std::array<glm::vec4, 6> Camera::FrustumPlanes() const {
    glm::mat4 rows = glm::transpose(ProjectionMatrix() * ViewMatrix());
    std::array<glm::vec4, 6> planes;
    for (int i = 0; i < 6; i++) {
        // A point is inside when -w <= x <= w, and likewise for y and z. Plane 0 is w + x >= 0,
        // plane 1 is w - x >= 0, and the next pairs do the same for the other axes.
        glm::vec4 plane = i % 2 ? rows[3] - rows[i / 2] : rows[3] + rows[i / 2];
        // With normals of length 1, the planes give true distances, as needed to test spheres.
        planes[i] = plane / glm::length(glm::vec3(plane));
    }
    return planes;
}

} // namespace lumora
