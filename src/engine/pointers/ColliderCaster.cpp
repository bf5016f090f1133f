#include "engine/pointers/ColliderCaster.h"

#include "engine/graphics/Collider.h"
#include "engine/graphics/Drawable.h"

namespace lumora {

namespace {

/// Whether the object is drawn solid, and so hides canvases behind it.
bool IsSolid(const Object& object) {
    auto* drawn = object.Get<MeshRenderer>();
    return drawn && drawn->material && drawn->material->writeDepth && drawn->material->blend == Material::Blend::Opaque;
}

/// A point that is surely on the shape: the middle of its largest triangle, since the middle of a hollow shape is not.
glm::vec3 PointOn(const Mesh& mesh) {
    auto& points = mesh.Points();
    auto& corners = mesh.Indices();
    float largest = -1;
    glm::vec3 middle{0};
    for (size_t i = 0; i + 2 < corners.size(); i += 3) {
        glm::vec3 a = points[corners[i]], b = points[corners[i + 1]], c = points[corners[i + 2]];
        float area = glm::length(glm::cross(b - a, c - a));
        if (area <= largest) continue;
        largest = area;
        middle = (a + b + c) / 3.0f;
    }
    return middle;
}

glm::vec3 PointOn(const Collider& collider) {
    if (auto* box = dynamic_cast<const BoxCollider*>(&collider)) return box->centre;
    if (auto* sphere = dynamic_cast<const SphereCollider*>(&collider)) return sphere->centre;
    if (auto* shape = dynamic_cast<const MeshCollider*>(&collider); shape && shape->mesh) return PointOn(*shape->mesh);
    return glm::vec3(0);
}

} // namespace

void ColliderCaster::Cast(const Ray& ray, std::optional<glm::vec2>, std::vector<PointerHit>& hits) {
    if (ray.direction == glm::vec3(0)) return;
    Camera* camera = Camera::Main();
    std::array<RayHit, 32> found;
    int count = Collider::CastAll(ray, found, 1e6f, camera ? camera->mask : ~0u);
    for (auto& hit : std::span(found).first(std::min<size_t>(count, found.size()))) {
        Object& object = hit.collider->GetObject();
        PointerHit& added = hits.emplace_back();
        added.object = object;
        added.point = hit.point;
        added.distance = hit.distance;
        added.camera = camera;
        added.solid = IsSolid(object);
        if (auto* drawn = object.GetAbove<Drawable>()) {
            added.sortingLayer = static_cast<int>(drawn->sortingLayer);
            added.order = drawn->order;
        }
    }
}

std::optional<glm::vec2> ColliderCaster::Middle(const Object& object) const {
    Camera* camera = Camera::Main();
    auto* collider = object.GetBelow<Collider>();
    if (!camera || !collider) return {};
    glm::vec3 seen = camera->WorldToScreen(collider->GetObject().ToWorld(PointOn(*collider)));
    bool inView = seen.z > 0 && Rect{{0, 0}, camera->PixelSize()}.Contains(glm::vec2(seen));
    return inView ? std::optional(glm::vec2(seen)) : std::nullopt;
}

} // namespace lumora
