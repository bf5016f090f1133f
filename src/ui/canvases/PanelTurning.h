#pragma once

#include "engine/ui/PointerPlace.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

// Small components with which an edition lets users turn and drag its panels.

/// Turns an object, which stays upright, when its own object is dragged.
class DragToRotate : public Component, public SettingsClass, public PointerDrag {
public:
    using SettingsClass::SettingsClass;
    void Start() override { GiveShape(GetObject()); }
    void OnPotentialDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;

    SETTING(Ref<Object>, rotateAroundTransform, {}, "what is turned");

private:
    glm::quat rotationAtPress{1, 0, 0, 0};
};

/// Spreads its visible children to both sides of one of them, each time it is shown.
class PanelRotator : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void OnEnable() override { ApplyRotations(); }
    void ApplyRotations();

    SETTING(Ref<Object>, centerPanel, {}, "the child that stands ahead");
    SETTING(float, degreesPerStep, 28, "from one to the next");
};

/// How far a press must move to become a drag: farther on a dense screen. In a headset the edition sets the distance.
class DragThresholdUtil : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(int, vrValue, 20, "pixels in a headset");

private:
    void SetDragThreshold(bool vrActive);
    float defaultValue = 0;
};

/// Logs every press on its object.
class DragAroundZero : public Component, public PointerPress {
public:
    void Start() override { GiveShape(GetObject()); }
    void OnPointerDown(PointerEvent& event) override;
};

} // namespace lumora
