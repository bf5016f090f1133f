#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

// Small components that keep their object turned: like another object, towards the viewer, or spinning.

/// Copies another object's place, and its pitch and yaw. Does nothing on or below a canvas in the world, which is
/// turned as a whole.
class MatchRotation : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;
    void LateUpdate() override;

    SETTING(Ref<Object>, matchTransform, {}, "what is copied; none: whichever camera is the main one");
    SETTING(bool, matchPosition, false, "its place is copied");
    SETTING(bool, matchRotation, false, "its pitch and yaw are copied");
    /// The roll comes from this value alone, so that a tilted head leaves things upright.
    SETTING(glm::vec3, rotationOffset, glm::vec3(0), "added to pitch and yaw");
    SETTING(bool, useStartOffset, false, "the offset is how the object stands at its start");
    SETTING(bool, useLerp, false, "it glides after the other");
    SETTING(float, lerpSpeed, 5, "how quickly");
};

/// Takes pitch, yaw and roll from up to three different objects. An angle without an object stays as it is.
class MatchRotationAxis : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Update() override;

    SETTING(Ref<Object>, objectForXAxis, {}, "gives the pitch");
    SETTING(Ref<Object>, objectForYAxis, {}, "gives the yaw");
    SETTING(Ref<Object>, objectForZAxis, {}, "gives the roll");
};

/// Points its forward axis at the camera, and stays upright.
class LookAtCameraUp : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override { Turn(); }
    void LateUpdate() override;

    SETTING(Ref<Object>, targetCamera, {}, "what it faces; none: whichever camera is the main one");
    SETTING(bool, lookOnlyOnCreate, false, "it turns once, at its start");
    SETTING(bool, mouseLook, false, "it also leans towards the camera");
    SETTING(glm::vec3, addAngles, glm::vec3(0), "and then turns by so much about its own axes");

private:
    void Turn();
};

/// Lies flat with its top towards the world's forward axis, whatever its parent does.
class KeepNorth : public Component {
public:
    void Update() override { GetObject().SetRotation(Euler(90, 0, 0)); }
};

/// Turns its back to the middle of the panorama, without rolling, so that a canvas on it can be read from there.
class KeepItemHorizontal : public Component {
public:
    void Update() override;
};

/// Spins about one of its own axes.
class RotationAnimation : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    enum class RotationAxis { X, Y, Z };
    void Update() override;

    SETTING(RotationAxis, rotationAxis, RotationAxis::Z, "X, Y or Z");
    SETTING(bool, clockWise, false, "about z, as it is seen on a canvas");
    SETTING(float, speed, 1, "degrees a second");
};

} // namespace lumora
