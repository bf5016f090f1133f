#include "skin/types/PlacedWithin.h"

namespace lumora {

glm::mat4 PlacedWithin(const Object& object, const Object& ancestor) {
    glm::mat4 placed(1);
    for (const Object* step = &object; step && step != &ancestor; step = step->Parent()) {
        glm::mat4 own = glm::mat4_cast(step->LocalRotation());
        for (int axis : {0, 1, 2}) own[axis] *= step->LocalScale()[axis];
        own[3] = glm::vec4(step->LocalPosition(), 1);
        placed = own * placed;
    }
    return placed;
}

Rect BoundsOf(const Rect& rectangle, const glm::mat4& placed) {
    glm::vec2 middle = placed * glm::vec4(rectangle.min + rectangle.size / 2.0f, 0, 1);
    glm::vec2 size =
        glm::abs(glm::vec2(placed[0]) * rectangle.size.x) + glm::abs(glm::vec2(placed[1]) * rectangle.size.y);
    return {middle - size / 2.0f, size};
}

} // namespace lumora
