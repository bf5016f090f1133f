#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Holds its object where a mouse or a finger points from: in the eye, facing what lies under it. Others see it there.
class XRScreenPointerController : public Component {
public:
    void LateUpdate() override;
};

} // namespace lumora
