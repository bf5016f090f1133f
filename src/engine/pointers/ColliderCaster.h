#pragma once

#include "engine/pointers/Pointers.h"

namespace lumora {

/// Finds the colliders that the main camera's layers show.
class ColliderCaster : public PointerCaster {
public:
    void Cast(const Ray& ray, std::optional<glm::vec2> position, std::vector<PointerHit>& hits) override;
    std::optional<glm::vec2> Middle(const Object& object) const override;
};

} // namespace lumora
