#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Stands in for the button of a headset without controllers: a key clicks what the viewer looks at, without the gaze's
/// wait.
class ControllerSimulator : public Component {
public:
    void Update() override;
};

} // namespace lumora
