#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"

namespace lumora {

/// A button that the keys had reached is no longer selected once mouse, finger or pen have been used.
class GlobalButtonDeselect : public Component {
public:
    void OnEnable() override;
    void OnDisable() override { step.End(); }

private:
    Subscription step;
};

} // namespace lumora
