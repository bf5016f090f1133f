#pragma once

#include "engine/base/Maths.h"

#include <array>
#include <optional>
#include <string>

namespace lumora {

/// A place in the room, in metres from the floor below where the viewer was centred.
struct Pose {
    glm::vec3 position{0};
    glm::quat rotation{1, 0, 0, 0};
};

enum class Side { Left, Right };
constexpr std::array bothSides{Side::Left, Side::Right};

/// A value for the left and a value for the right.
template <class T> struct PerSide {
    T left{}, right{};
    T& operator[](Side side) { return side == Side::Left ? left : right; }
    const T& operator[](Side side) const { return side == Side::Left ? left : right; }
};

/// The controls that a hand holds down. None: the device has no such control, or does not answer.
struct ControllerControls {
    std::optional<bool> trigger, squeeze, primary, secondary, menu, stickPressed;
    /// From -1 to 1, positive to the right and forward.
    std::optional<glm::vec2> stick;
};

struct ControllerState : ControllerControls {
    std::string name, serial;
    /// How far trigger and squeeze are pulled, from 0 to 1.
    float triggerPull = 0, squeezePull = 0;
    /// Where the controller is held, and where it points from. None while it is not tracked.
    std::optional<Pose> grip, aim;
};

/// Every finger from the wrist to its tip; the thumb has no intermediate joint.
enum class Joint {
    Palm,
    Wrist,
    ThumbMetacarpal,
    ThumbProximal,
    ThumbDistal,
    ThumbTip,
    IndexMetacarpal,
    IndexProximal,
    IndexIntermediate,
    IndexDistal,
    IndexTip,
    MiddleMetacarpal,
    MiddleProximal,
    MiddleIntermediate,
    MiddleDistal,
    MiddleTip,
    RingMetacarpal,
    RingProximal,
    RingIntermediate,
    RingDistal,
    RingTip,
    LittleMetacarpal,
    LittleProximal,
    LittleIntermediate,
    LittleDistal,
    LittleTip,
    Count
};

struct HandState {
    /// The pose from which the hand points.
    std::optional<Pose> aim;
    bool pinching = false;
    std::array<std::optional<Pose>, size_t(Joint::Count)> joints;
    const std::optional<Pose>& operator[](Joint joint) const { return joints[size_t(joint)]; }
    std::optional<Pose>& operator[](Joint joint) { return joints[size_t(joint)]; }
};

/// Everything that a headset says at one moment.
struct HeadsetState {
    std::optional<Pose> head;
    /// The eyes' poses as seen from the head.
    PerSide<std::optional<Pose>> eyes;
    bool worn = false;
    /// How often the room was centred on the viewer, by the program or by the headset's own means.
    int centrings = 0;
    /// False while the headset's own menu lies over the program and has the controllers.
    bool focused = true;
    /// Whether the headset's own button is held.
    bool button = false;
    /// Empty for a controller that is not connected.
    PerSide<std::optional<ControllerState>> controllers;
    /// Empty for a hand that is not seen.
    PerSide<std::optional<HandState>> hands;
};

} // namespace lumora
