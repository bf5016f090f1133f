#pragma once

#include "engine/graphics/Mesh.h"
#include "engine/scene/Object.h"

#include <functional>
#include <optional>
#include <span>

namespace lumora {

class Collider;

struct RayHit {
    Collider* collider = nullptr;
    glm::vec3 point{0};
    float distance = 0;
};

/// A shape that rays can hit, from inside too.
class Collider : public Component {
public:
    void OnEnable() override;
    void OnDisable() override;
    /// The distance along a ray in the object's own frame, whose direction has length 1 there too.
    virtual std::optional<float> Hit(const Ray& local) const = 0;

    /// Fills `hits` from the nearest on and tells how many there are. Allocates nothing.
    static int CastAll(const Ray& ray, std::span<RayHit> hits, float longest = 1e6f, uint32_t mask = ~0u);
    static std::optional<RayHit> Cast(const Ray& ray, float longest = 1e6f, uint32_t mask = ~0u);
};

class BoxCollider : public Collider {
public:
    std::optional<float> Hit(const Ray& local) const override;
    glm::vec3 centre{0}, size{1};
};

class SphereCollider : public Collider {
public:
    std::optional<float> Hit(const Ray& local) const override;
    glm::vec3 centre{0};
    float radius = 0.5f;
};

class MeshCollider : public Collider {
public:
    std::optional<float> Hit(const Ray& local) const override;
    MeshPtr mesh;
};

} // namespace lumora
