#include "engine/pointers/ColliderCaster.h"

#include "engine/graphics/Collider.h"
#include "engine/graphics/Drawable.h"

#include <functional>

namespace lumora {

namespace {

/// Whether the object is drawn solid, and so hides canvases behind it.
bool IsSolid(const Object& object) {
    auto* drawn = object.Get<MeshRenderer>();
    return drawn && drawn->material && drawn->material->writeDepth && drawn->material->blend == Material::Blend::Opaque;
}

using PlaceInView = std::function<std::optional<glm::vec2>(glm::vec3)>;

/// Where a point is seen that is surely on the shape, as the middle of a hollow one is not: in the largest triangle of
/// which such a point is in view.
std::optional<glm::vec2> PointOn(const Mesh& mesh, const PlaceInView& seenAt) {
    auto& points = mesh.Points();
    auto& corners = mesh.Indices();
    float largest = -1;
    std::optional<glm::vec2> found;
    // Of the many small triangles of a model, some will do.
    constexpr size_t most = 1000;
    size_t step = 3 * (1 + corners.size() / 3 / most);
    for (size_t i = 0; i + 2 < corners.size(); i += step) {
        glm::vec3 a = points[corners[i]], b = points[corners[i + 1]], c = points[corners[i + 2]];
        float area = glm::length(glm::cross(b - a, c - a));
        if (area <= largest) continue;
        glm::vec3 middle = (a + b + c) / 3.0f;
        for (glm::vec3 towards : {middle, a, b, c}) {
            auto seen = seenAt((middle + towards) / 2.0f);
            if (!seen) continue;
            largest = area;
            found = seen;
            break;
        }
    }
    return found;
}

std::optional<glm::vec2> PointOn(const Collider& collider, const PlaceInView& seenAt) {
    if (auto* box = dynamic_cast<const BoxCollider*>(&collider)) return seenAt(box->centre);
    if (auto* sphere = dynamic_cast<const SphereCollider*>(&collider)) return seenAt(sphere->centre);
    auto* shape = dynamic_cast<const MeshCollider*>(&collider);
    return shape && shape->mesh ? PointOn(*shape->mesh, seenAt) : seenAt(glm::vec3(0));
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
    return PointOn(*collider, [&](glm::vec3 point) {
        glm::vec3 seen = camera->WorldToScreen(collider->GetObject().ToWorld(point));
        bool inView = seen.z > 0 && Rect{{0, 0}, camera->PixelSize()}.Contains(glm::vec2(seen));
        return inView ? std::optional(glm::vec2(seen)) : std::nullopt;
    });
}

} // namespace lumora
