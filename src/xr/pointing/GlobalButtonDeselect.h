#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"

namespace lumora {

/// Deselects a button that was reached by keys once mouse, finger or pen are used.
class GlobalButtonDeselect : public Component {
public:
    void OnEnable() override;
    void OnDisable() override { step.End(); }

private:
    Subscription step;
};

} // namespace lumora
