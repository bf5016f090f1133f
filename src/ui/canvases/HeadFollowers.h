#pragma once

#include "engine/pointers/Pointer.h"
#include "foundation/edition/SettingsClass.h"
#include "ui/canvases/FollowWithInterval.h"

namespace lumora {

// Components with which an edition keeps its own objects where the viewer sees them.

/// Keeps its object a metre before the eyes, facing them.
class AlignCanvasHud : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void LateUpdate() override;

    SETTING(Ref<Object>, followTracking, {}, "the head; none: the main camera");
};

/// Makes a pivot of its object that turns with the view, as a skin's canvases do.
class FollowInterval : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    using FollowMode = FollowWithInterval::FollowMode;
    void Start() override;

    SETTING(FollowMode, panFollowMode, FollowMode::Special, "World, OnShow or View; Special: it stays");
    SETTING(FollowMode, tiltFollowMode, FollowMode::Special, "the same, up and down");
    SETTING(float, panOffset, 0, "degrees to the left");
    SETTING(float, tiltOffset, 0, "degrees up");
    SETTING(bool, allowRotation, true, "it turns at all");
    SETTING(bool, freezeWhenGazed, false, "it holds still under a pointer");
    SETTING(float, freezeTimeout, 3, "and for so many seconds afterwards");
};

/// Puts its object at a pan, a tilt and a distance in its parent, as tours count them.
class PanTiltDistance : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Awake() override { Place(); }
    void Update() override;

    SETTING(float, pan, 0, "degrees to the left");
    SETTING(float, tilt, 0, "degrees up");
    SETTING(float, distance, 1, "metres");
    SETTING(bool, scaleWithDistance, true, "it looks as large as it would one metre away");
    SETTING(float, scaleMultiplier, 1, "and so much larger");
    SETTING(bool, autoUpdate, false, "it is put there anew in every frame");

private:
    void Place();
};

} // namespace lumora
