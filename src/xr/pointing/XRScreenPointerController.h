#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Holds its object where a mouse or a finger points from: in the eye, facing what lies under it. Others see it there.
/// It also turns to what keys select, for the name that stands before it.
class XRScreenPointerController : public Component {
public:
    void LateUpdate() override;

private:
    glm::vec2 PointedAt();

    Ref<Object> keySelected;
    /// The mouse, when the keys went there. It takes over when it moves.
    glm::vec2 restingPlace{0};
};

} // namespace lumora
