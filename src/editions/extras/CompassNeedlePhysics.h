#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <optional>
#include <string>

namespace lumora {

/// A compass needle that swings to north and trembles a little. Its parent is the compass.
class CompassNeedlePhysics : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(Ref<Object>, northReference, {}, "an object that looks north");
    SETTING(float, tipYawOffset, 0, "degrees from the needle's tip to its front");
    SETTING(float, magneticStrength, 12, "how strongly north pulls");
    SETTING(float, yawDamping, 1.8f, "how quickly the needle comes to rest");
    SETTING(float, yawInertia, 0.6f, "how slowly it starts");
    SETTING(float, pitchSpringStrength, 20, "the same, up and down");
    SETTING(float, pitchDamping, 1.2f, "the same, up and down");
    SETTING(float, pitchInertia, 0.4f, "the same, up and down");
    SETTING(float, pitchSensitivity, 25, "degrees that it leans when the compass stands upright");
    SETTING(float, maxPitchAngle, 12, "degrees that it may lean");
    SETTING(float, magneticNoise, 0.5f, "degrees by which north trembles");
    SETTING(float, noiseSpeed, 1.5f, "how quickly");

    SETTING(bool, debugLog, false, "writes to the log where it points and where north is");
    SETTING(float, debugLogInterval, 1, "seconds between two such lines");

    void Awake() override { baseRotation = GetObject().LocalRotation(); }
    void Update() override;

    /// Knocks the needle, in degrees a second.
    void AddDisturbance(float yawImpulse, float pitchImpulse);

private:
    /// North in the coordinates of the needle's parent, without height. None if it points straight up or down.
    std::optional<glm::vec3> NorthInParent() const;
    void DebugLogTick();
    void UpdateYaw(float seconds);
    void UpdatePitch(float seconds);

    glm::quat baseRotation{1, 0, 0, 0};
    double nextLog = 0;
    float currentYaw = 0, yawVelocity = 0, currentPitch = 0, pitchVelocity = 0;
};

/// "(0.00, 1.00, 0.00)"
std::string LoggedVector(glm::vec3 vector);

} // namespace lumora
