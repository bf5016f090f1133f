#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

/// Corrects the place of its object, which stands below a controller's, for devices that report skewed poses.
class ControllerAdjustment : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void OnEnable() override;

    struct Adjustment : SettingsClass {
        using SettingsClass::SettingsClass;
        SETTING(std::string, controllerName, "", "a part of the headset's name or model");
        SETTING(glm::vec3, positionOffset, glm::vec3(0), "metres");
        SETTING(glm::vec3, rotationOffset, glm::vec3(0), "degrees");
        SETTING(bool, useAsRayOrigin, false, "the laser goes along");
    };
    SETTING(std::vector<Adjustment>, adjustments, {}, "the first one that fits counts");

private:
    Routine AdjustController();
    bool adjusted = false;
};

} // namespace lumora
