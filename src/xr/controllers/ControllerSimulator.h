#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Stands in for the button of a headset without controllers: it clicks what is looked at, without the wait.
class ControllerSimulator : public Component {
public:
    void Update() override;
};

} // namespace lumora
