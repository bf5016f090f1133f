#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/LumoraConfig.h"

namespace lumora {

/// Puts its object in the place that is meant for the system for which the program is made.
class PlatformTransformer : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Awake() override { DoTransform(); }

    struct PlatformTransform : SettingsClass {
        using SettingsClass::SettingsClass;
        SETTING(XRDeviceBuildTarget, target, XRDeviceBuildTarget::All, "the system");
        SETTING(float, width, 1024, "of a rectangle of the interface");
        SETTING(float, height, 1024, "the same");
        SETTING(glm::vec3, localPosition, glm::vec3(0), "in its parent");
        SETTING(glm::vec3, localRotation, glm::vec3(0), "degrees");
        SETTING(glm::vec3, localScale, glm::vec3(1), "along its own axes");
    };
    SETTING(std::vector<PlatformTransform>, platformTransforms, {}, "the first one that fits counts");

private:
    void DoTransform() const;
};

} // namespace lumora
