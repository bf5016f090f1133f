/*
 * Finds which enabled colliders a ray meets, nearest first. CastAll goes through the roster,
 * filters by layer, and has HitInWorld carry the ray into each object's own frame, where the
 * shape's Hit does the geometry. The distance found there is turned back into one along the
 * world's ray before hits are compared. Every Hit relies on a direction of length 1 and, when the
 * ray starts inside, gives the way out.
 */
#include "engine/graphics/Collider.h"

#include "engine/graphics/Camera.h"
#include "engine/graphics/Roster.h"

namespace lumora {

static Roster<Collider>& Colliders() {
    static Roster<Collider> colliders;
    return colliders;
}

void Collider::OnEnable() { Colliders().Join(*this); }
void Collider::OnDisable() { Colliders().Leave(*this); }

/// The distance in the world at which a ray meets the collider.
static std::optional<float> HitInWorld(const Collider& collider, const Ray& ray) {
    glm::mat4 toLocal = glm::inverse(collider.GetObject().WorldMatrix());
    // The 0 keeps the object's position out of the direction; the origin below takes a 1, so that
    // it is moved as well.
    glm::vec3 direction(toLocal * glm::vec4(ray.direction, 0));
    float stretch = glm::length(direction);
    if (!std::isfinite(stretch) || stretch == 0) return {}; // the object is scaled to nothing
    auto distance = collider.Hit({glm::vec3(toLocal * glm::vec4(ray.origin, 1)), direction / stretch});
    // An object scaled by 2 shrinks the direction to 0.5, so a hit at 3 in its own frame lies at 6
    // in the world.
    if (distance) *distance /= stretch;
    return distance;
}

int Collider::CastAll(const Ray& ray, std::span<RayHit> hits, float longest, uint32_t mask) {
    int count = 0;
    Colliders().ForEach([&](Collider& collider) {
        if (!(mask & LayerBit(collider.GetObject().Layer()))) return;
        auto distance = HitInWorld(collider, ray);
        if (!distance || *distance > longest) return;
        // The hits stay sorted: the search runs from the far end to the place of the new one. Of
        // two at equal distance, the one found first stays in front.
        int place = count;
        while (place > 0 && hits[place - 1].distance > *distance) place--;
        // The span is full of nearer hits, or has no room at all.
        if (place == int(hits.size())) return;
        count = std::min(count + 1, int(hits.size()));
        // Moves the farther hits back by one; in a full span the last drops out. With room for
        // three, 1, 2, 4 and a new 1.5 become 1, 1.5, 2.
        std::move_backward(hits.begin() + place, hits.begin() + count - 1, hits.begin() + count);
        hits[place] = {&collider, ray.At(*distance), *distance};
    });
    return count;
}

std::optional<RayHit> Collider::Cast(const Ray& ray, float longest, uint32_t mask) {
    RayHit hit;
    // With room for one, CastAll keeps just the nearest.
    if (!CastAll(ray, {&hit, 1}, longest, mask)) return {};
    return hit;
}

/// Where a ray enters and leaves an upright box; the way out lies before the way in when it misses.
static std::pair<float, float> CrossBox(const Ray& ray, glm::vec3 min, glm::vec3 max) {
    float in = -INFINITY, out = INFINITY;
    for (int axis = 0; axis < 3; axis++) {
        // A ray along the box's side never crosses these two faces. Dividing would give 0 / 0 for
        // one that starts exactly on a face.
        if (ray.direction[axis] == 0) {
            if (ray.origin[axis] < min[axis] || ray.origin[axis] > max[axis]) return {0, -1};
            continue;
        }
        float a = (min[axis] - ray.origin[axis]) / ray.direction[axis];
        float b = (max[axis] - ray.origin[axis]) / ray.direction[axis];
        in = std::max(in, std::min(a, b));
        // The ray is inside only while it is between the faces on all axes: from the last entry to
        // the first exit. Which of a and b comes first depends on the direction's sign.
        out = std::min(out, std::max(a, b));
    }
    return {in, out};
}

std::optional<float> BoxCollider::Hit(const Ray& local) const {
    auto [in, out] = CrossBox(local, centre - size / 2.0f, centre + size / 2.0f);
    // The second test drops boxes that lie wholly behind the origin.
    if (out < in || out < 0) return {};
    return in >= 0 ? in : out;
}

std::optional<float> SphereCollider::Hit(const Ray& local) const {
    glm::vec3 toCentre = centre - local.origin;
    float nearest = glm::dot(toCentre, local.direction);
    // The squared half of the stretch inside the sphere. With the centre 5 ahead, 0.6 to the side
    // and a radius of 1, it is 1 - 0.36 = 0.64, so the ray enters at 5 - 0.8 = 4.2.
    float half = radius * radius - (glm::dot(toCentre, toCentre) - nearest * nearest);
    if (half < 0) return {};
    half = std::sqrt(half);
    if (nearest + half < 0) return {};
    return nearest - half >= 0 ? nearest - half : nearest + half;
}

static std::optional<float> HitTriangle(const Ray& ray, glm::vec3 a, glm::vec3 b, glm::vec3 c) {
    glm::vec3 ab = b - a, ac = c - a, across = glm::cross(ray.direction, ac);
    float area = glm::dot(ab, across);
    // The ray runs parallel to the triangle, or the triangle has no area. The sign is not tested,
    // so both sides can be hit.
    if (area == 0) return {};
    glm::vec3 fromA = ray.origin - a, turned = glm::cross(fromA, ab);
    float u = glm::dot(fromA, across) / area, v = glm::dot(ray.direction, turned) / area;
    // u and v are the shares of the edges ab and ac in the point met; outside these limits it lies
    // beside the triangle.
    if (u < 0 || v < 0 || u + v > 1) return {};
    float distance = glm::dot(ac, turned) / area;
    if (distance < 0) return {};
    return distance;
}

std::optional<float> MeshCollider::Hit(const Ray& local) const {
    if (!mesh) return {};
    // The bounds spare most misses the walk over all triangles. They have to enclose every point,
    // or hits would be lost.
    auto [in, out] = CrossBox(local, mesh->BoundsMin(), mesh->BoundsMax());
    if (out < in || out < 0) return {};
    std::optional<float> nearest;
    const auto& points = mesh->Points();
    const auto& indices = mesh->Indices();
    // Three indices make a triangle; an incomplete one at the end is passed over.
    for (size_t i = 0; i + 2 < indices.size(); i += 3)
        if (auto hit = HitTriangle(local, points[indices[i]], points[indices[i + 1]], points[indices[i + 2]]))
            if (!nearest || *hit < *nearest) nearest = hit;
    return nearest;
}

} // namespace lumora
