#pragma once

#include "foundation/edition/SettingsClass.h"
#include "media/models/ResetPosRot.h"

namespace lumora {

/// For things that an edition lets its users pick up: returns its object to its first place, some time after it was let
/// go.
class ResetObject : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(float, resetDelayTime, 5, "seconds");
    SETTING(bool, resetPosition, true, "it goes back to its place");
    SETTING(bool, resetRotation, true, "and turns as it was");
};

} // namespace lumora
