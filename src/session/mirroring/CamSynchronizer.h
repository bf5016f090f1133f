#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

/// Follows another object, such as a camera, but ignores its smallest movements.
class CamSynchronizer : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(Ref<Object>, sourceCamera, {}, "what it follows");
    SETTING(float, stabilization, 0.2f, "how smoothly, up to 1; 0: at once");
    SETTING(float, positionThreshold, 0.001f, "metres that it lets pass");
    SETTING(float, rotationThreshold, 0.1f, "degrees that it lets pass");

    /// Runs after everything else has moved.
    static constexpr int updateOrder = 3000;
    void LateUpdate() override;
};

} // namespace lumora
