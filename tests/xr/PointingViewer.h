#pragma once

#include "engine/graphics/Collider.h"
#include "foundation/ports/GuidedSession.h"
#include "xr/Viewer.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

/// An object in the world that counts the pointer events that it gets.
struct Target : Component, PointerHover, PointerClick {
    void OnPointerEnter(PointerEvent&) override { pointersOn++; }
    void OnPointerExit(PointerEvent&) override { pointersOn--; }
    void OnPointerClick(PointerEvent&) override { clicks++; }
    int pointersOn = 0, clicks = 0;
};

struct ScriptedSession : GuidedSession {
    ScriptedSession() { PlugIn(); }
    SessionStatus Status() const override { return status; }
    SessionStatus status{.available = true, .joined = true};
};

/// A viewer with all pointers, after the start. The pointers are invisible unless a function adds their looks.
class PointingViewer : public Viewer {
public:
    explicit PointingViewer(const std::function<void(const CameraRig&)>& build = BuildBare) {
        SplashController::splashFinished = SplashController::splashAndFadeFinished = true;
        StateManager::fadeState = FadeState::Visible;
        Customization::Get().appSettings.allowHands = Customization::Get().appSettings.allowDualControllers = true;
        build(rig);
        handler = ControllerHandler::Instance();
        device.Step();
    }

    /// A ball of one metre, five metres away and this many degrees to the right.
    Target& AddTarget(float heading = 0) {
        Object& object = Object::Create(fmt::format("Target{}", heading));
        object.SetPosition(PanTiltPoint(-heading, 0, 5));
        object.Add<SphereCollider>().radius = 0.5f;
        return object.Add<Target>();
    }

    /// Puts the headset on, with the state that is already in the script.
    void EnterVR() {
        script->next.head = Pose{};
        XRManager::The().StartXR();
        device.Run(0.5);
    }
    /// Connects a controller that points from the eyes, this many degrees to the right.
    ControllerState& Controller(Side side, float heading = 0) {
        auto& controller = script->next.controllers[side];
        if (!controller) controller.emplace().trigger = false;
        controller->aim = Pose{{}, Euler(0, heading, 0)};
        return *controller;
    }
    HandState& Hand(Side side) { return script->next.hands[side].emplace(HandState{.aim = Pose{}}); }

    /// Presses a control for one frame.
    template <class Control> void Tap(Control& control) {
        for (bool held : {true, false}) {
            control = held;
            device.Step();
        }
    }
    template <class KeyOrButton> void Hit(KeyOrButton which) {
        device.input.Press(which);
        device.Step();
        device.input.Release(which);
        device.Step();
    }
    void Click(glm::vec2 pixel = {400, 300}) {
        device.input.MoveMouse(pixel);
        Hit(MouseButton::Left);
    }
    void UseGaze() {
        preferences.gazeMode.SetForThisRun(true);
        device.Step();
    }

    ControllerHandler* handler = nullptr;

private:
    static void BuildBare(const CameraRig& rig) {
        ControllerHandler::Build(rig, [](Object&) {});
    }
};

} // namespace lumora
