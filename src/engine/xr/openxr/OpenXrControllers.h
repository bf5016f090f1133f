#pragma once

#include "engine/xr/openxr/OpenXrRuntime.h"

namespace lumora {

/// The controllers, and the button on the headset. Everything ends with the session and the runtime.
class OpenXrControllers {
public:
    OpenXrControllers(const OpenXrRuntime& runtime, XrSession session);

    /// Reads the controls, once a frame. While the headset's own menu uses the controllers, nothing counts as held.
    void Sync();
    /// Call this when the runtime has told that other controllers are in use.
    void ProfilesChanged();
    void Read(const OpenXr::Moment& moment, HeadsetState& state) const;

private:
    enum Action { Grip, Aim, Trigger, Squeeze, Primary, Secondary, Menu, Stick, StickPressed, HeadButton, ActionCount };
    struct Binding;
    struct Profile;

    void MakeActions();
    void SuggestBindings();
    void Suggest(const Profile& profile);
    std::optional<ControllerState> ReadControls(Side side) const;
    /// The state of a control; empty when the controller does not have it.
    template <class State> std::optional<State> Ask(Action action, XrPath who) const;
    std::optional<bool> Held(Action action, XrPath who) const;

    const OpenXrRuntime& runtime;
    XrSession session;
    XrActionSet set = XR_NULL_HANDLE;
    std::array<XrAction, ActionCount> actions{};
    PerSide<XrPath> hands;
    PerSide<XrSpace> gripSpaces, aimSpaces;
    PerSide<std::string> profiles;
    PerSide<std::optional<ControllerState>> controllers;
    bool headButton = false;
};

} // namespace lumora
