#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

/// Logs the poses of the controllers as the headset reports them, and the places of their objects and the head.
class PoseDebugLogger : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Update() override;

    SETTING(Ref<Object>, headTransform, {}, "the head's object");
    SETTING(Ref<Object>, leftControllerTransform, {}, "a controller's object; its parent is told of too");
    SETTING(Ref<Object>, rightControllerTransform, {}, "the other one's");
    SETTING(float, logInterval, 0.5f, "seconds between two reports");

private:
    double nextLog = 0;
};

} // namespace lumora
