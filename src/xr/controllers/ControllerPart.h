#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// A button, a trigger or a stick of a controller's model. Its place when this is made is its rest.
class ControllerPart {
public:
    ControllerPart() = default;
    /// How far the part moves and turns when it is pressed, in metres and degrees.
    ControllerPart(Object& object, glm::vec3 move, glm::vec3 turn = glm::vec3(0))
        : object(object), restPosition(object.LocalPosition()), restRotation(object.LocalRotation()), move(move),
          turn(turn) {}

    /// 0 is the rest position, 1 is pressed; a stick also goes to -1.
    void Show(float amount) const {
        if (!object) return;
        object->SetLocalPosition(restPosition + move * amount);
        object->SetLocalRotation(restRotation * Euler(turn * amount));
    }

private:
    Ref<Object> object;
    glm::vec3 restPosition{0};
    glm::quat restRotation{1, 0, 0, 0};
    glm::vec3 move{0}, turn{0};
};

} // namespace lumora
