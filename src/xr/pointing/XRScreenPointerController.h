#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Holds its object where a mouse or a finger points from: in the eye, facing the point under it. Other users see it
/// there. It also turns to objects that are selected by keys, to show their names.
class XRScreenPointerController : public Component {
public:
    void LateUpdate() override;

private:
    glm::vec2 PointedAt();

    Ref<Object> keySelected;
    /// Where the mouse was when the keys took over. It takes over again when it moves.
    glm::vec2 restingPlace{0};
};

} // namespace lumora
