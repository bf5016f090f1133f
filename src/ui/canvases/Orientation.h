#pragma once

#include "engine/scene/Object.h"

namespace lumora {

// Small components that keep their object turned: like something else, towards the viewer, or round and round.

/// Copies another object's place, and its pitch and yaw. It rests on and below a canvas in the world, which is turned
/// as a whole.
class MatchRotation : public Component {
public:
    void Start() override;
    void LateUpdate() override;

    /// None: whichever camera is the main one.
    Ref<Object> matchTransform;
    bool matchPosition = false, matchRotation = false;
    /// Added to pitch and yaw; the roll is this alone, so that a tilted head leaves things upright.
    glm::vec3 rotationOffset{0};
    /// The offset is how the object stands at its start.
    bool useStartOffset = false;
    bool useLerp = false;
    float lerpSpeed = 5;
};

/// Takes pitch, yaw and roll each from an object of its own; without one that angle stays.
class MatchRotationAxis : public Component {
public:
    void Update() override;
    Ref<Object> objectForXAxis, objectForYAxis, objectForZAxis;
};

/// Points its forward axis at the camera, and stays upright.
class LookAtCameraUp : public Component {
public:
    void Start() override { Turn(); }
    void LateUpdate() override;

    /// None: whichever camera is the main one.
    Ref<Object> targetCamera;
    bool lookOnlyOnCreate = false;
    /// It also leans towards the camera, and then turns by `addAngles` about its own axes.
    bool mouseLook = false;
    glm::vec3 addAngles{0};

private:
    void Turn();
};

/// Lies flat with its top towards the world's forward axis, whatever its parent does.
class KeepNorth : public Component {
public:
    void Update() override { GetObject().SetRotation(Euler(90, 0, 0)); }
};

/// Turns its back to the middle of the panorama, without rolling: a canvas on it is read from there.
class KeepItemHorizontal : public Component {
public:
    void Update() override;
};

/// Spins about one of its own axes.
class RotationAnimation : public Component {
public:
    enum class RotationAxis { X, Y, Z };
    void Update() override;

    RotationAxis rotationAxis = RotationAxis::Z;
    /// About z, as it is seen on a canvas.
    bool clockWise = false;
    /// Degrees a second.
    float speed = 1;
};

} // namespace lumora
