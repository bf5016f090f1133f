#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

/// Lets a camera draw over the screen for as long as nobody wears the headset.
class HeadsetEvents : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(Ref<Object>, screenCamera, {}, "the camera's object");

private:
    void ShowCamera(bool on) const;
};

} // namespace lumora
