#pragma once

#include "foundation/edition/SettingsClass.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

/// Puts a compass into the hand that does not point, while both controllers or both hands are tracked. The rest of that
/// hand is hidden.
class CompassController : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(Ref<Object>, compassVisual, {}, "what is held; none: a brass compass");
    SETTING(Ref<Object>, northReference, {}, "an object that looks north; none: the panorama's north");
    SETTING(glm::vec3, controllerPositionOffset, glm::vec3(0, 0.05f, 0.1f), "where it stands on a right controller");
    SETTING(glm::vec3, controllerRotationOffset, glm::vec3(-35, 0, 0),
            "how it is turned there, in degrees: its dial to the eyes");
    SETTING(glm::vec3, handsPositionOffset, glm::vec3(0), "where it stands on a right hand");
    SETTING(glm::vec3, handsRotationOffset, glm::vec3(-35, 0, 0), "how it is turned there");
    SETTING(Ref<Object>, leftPalmAnchor, {}, "the left hand's palm; none: the hand");
    SETTING(Ref<Object>, rightPalmAnchor, {}, "the right hand's palm; none: the hand");

    SETTING(bool, debugLog, false, "writes to the log how it is held and turned");
    SETTING(float, debugLogInterval, 1, "seconds between two such lines");

    /// Runs after the controllers have been placed.
    static constexpr int updateOrder = 60;
    void Awake() override;
    void LateUpdate() override;
    void OnDisable() override { Hide(); }

private:
    /// The controller or hand that is free to hold the compass; null if there is none.
    Object* Anchor(PrimarySide side) const;
    void Place(const Object& anchor, PrimarySide side);
    void Hide();
    /// The rotation from the viewer's direction to north.
    glm::quat NorthCorrection();
    void DebugLogTick();

    PrimarySide suppressedSide = PrimarySide::None;
    glm::quat lastNorthCorrection{1, 0, 0, 0};
    double nextLog = 0;
};

/// A flat dial that turns with the north of the tour's node.
class Compass : public Component {
public:
    void Update() override;
};

/// Builds a compass for the hand. Its needle points where `northReference` looks.
Object& BuildCompass(Object& parent, Object& northReference);

} // namespace lumora
