#pragma once

#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/MethodTable.h"
#include "engine/ui/Interface.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "state/tour/NodeState.h"
#include "support/FreshDevice.h"
#include "support/ScriptedHeadset.h"
#include "support/TestPaths.h"
#include "ui/look/Look.h"
#include "ui/look/PointerLooks.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/GazeControl.h"

#include <gtest/gtest.h>

namespace lumora {

/// The ways in which a viewer can use a control. The last two are for headsets.
enum class Way { Mouse, Touch, Keys, Gaze, Laser };

/// A guided session that keeps the clicks that it gets.
struct RecordedSession : GuidedSession {
    struct Click {
        std::string description, path, component, method, parameter;
    };
    RecordedSession() { PlugIn(); }
    SessionStatus Status() const override { return status; }
    void TakeClick(std::string_view description, const Object& target, std::string_view component,
                   std::string_view method, std::string_view parameter) override {
        using Text = std::string;
        clicks.push_back({Text(description), target.ScenePath(), Text(component), Text(method), Text(parameter)});
    }
    /// Repeats a click as the receiving device does.
    static bool Repeat(Click click) {
        Object* target = World::Get().FindByPath(click.path);
        return target && MethodTable::Repeat(*target, click.component, click.method, click.parameter);
    }
    std::vector<Click> clicks;
    SessionStatus status;
};

/// A viewer in a tour of the default edition, after the start. The screen is 1280 by 720, and a headset is available.
struct InterfaceWorld : testing::Test {
    InterfaceWorld() {
        Folders::SetAssets(TestPaths::assets);
        Display::Resize(1280, 720);
        Customization::Get().Load("lumora");
        Preferences::Init();
        LanguageTools::Init();
        SplashController::splashFinished = SplashController::splashAndFadeFinished = true;
        StateManager::appState = AppState::Tour;
        StateManager::fadeState = FadeState::Visible;
        rig = BuildCameraRig();
        BuildPointers(rig);
        world.Step();
    }
    ~InterfaceWorld() override {
        XRManager::vrActive = false;
        StateManager::Reset();
        NodeState::Reset();
        ResetStartupFlags();
    }

    FreshDevice world;
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    std::shared_ptr<ScriptedHeadset> script = std::make_shared<ScriptedHeadset>();
    Headset headset{script};
    CameraRig rig;
    RecordedSession session;
    Way way = Way::Mouse;

    /// Switches to the devices for this way; the head and the hand point at nothing.
    void Use(Way wanted) {
        way = wanted;
        if (way != Way::Gaze && way != Way::Laser) return;
        script->next.head = Pose{{0, 1.6f, 0}};
        if (way == Way::Laser) script->next.controllers.right.emplace().aim = Pose{hand, Euler(80, 0, 0)};
        preferences.gazeMode.SetForThisRun(way == Way::Gaze);
        XRManager::The().StartXR();
        world.Run(2);
    }

    /// Clicks an object in the current way, and waits until panels have finished moving and the next click is no longer
    /// the second one of a double click.
    void Work(const Object& target) {
        switch (way) {
        case Way::Mouse: Click(target); break;
        case Way::Touch: Tap(target); break;
        case Way::Keys: Enter(target); break;
        case Way::Gaze: LookAt(target); break;
        case Way::Laser: Shoot(target); break;
        }
        world.Run(0.6);
    }
    void Work(std::string_view path) { Work(At(path)); }

    static Object& At(std::string_view path) {
        Object* found = World::Get().FindByPath(path);
        if (!found) throw std::runtime_error(fmt::format("Nothing is shown at {}", path));
        return *found;
    }
    static bool IsThere(std::string_view path) { return World::Get().FindByPath(path); }
    static std::string TextAt(std::string_view path) { return At(path).GetBelow<Label>()->Text(); }

    void Point(const Object& target) {
        world.input.MoveMouse(pointers.MiddleOf(target).value());
        world.Step();
    }
    void Click(const Object& target) { ClickAt(pointers.MiddleOf(target).value()); }
    void ClickAt(glm::vec2 position) {
        world.input.MoveMouse(position);
        world.Step();
        world.input.Press();
        world.Step();
        world.input.Release();
        world.Step();
    }
    void Press(Key key) {
        world.input.Press(key);
        world.Step();
        world.input.Release(key);
        world.Step();
    }

private:
    static constexpr glm::vec3 hand{0.2f, 1.2f, 0.3f};

    void Tap(const Object& target) {
        world.input.TouchDown(0, pointers.MiddleOf(target).value());
        world.Step();
        world.input.TouchUp(0);
        world.Step();
    }
    /// Does nothing if the keys can't reach the object.
    void Enter(const Object& target) {
        for (int step = 0; step < 30 && pointers.Selected() != &target; step++) Press(Key::Tab);
        if (pointers.Selected() == &target) Press(Key::Enter);
    }
    glm::quat Towards(const Object& target, glm::vec3 from) const {
        return LookRotation(rig.offset->ToLocal(target.ToWorld({target.Get<Rectangle>()->Local().Centre(), 0})) - from);
    }
    void LookAt(const Object& target) {
        Pose& head = *script->next.head;
        const glm::quat away = Euler(-60, 0, 0);
        head.rotation = away;
        world.Run(0.1);
        head.rotation = Towards(target, head.position);
        world.Run(GazeControl::timeout + 0.1);
        head.rotation = away;
    }
    void Shoot(const Object& target) {
        ControllerState& controller = *script->next.controllers.right;
        controller.aim->rotation = Towards(target, hand);
        for (bool trigger : {false, true, false}) {
            controller.trigger = trigger;
            world.Run(0.05);
        }
    }
};

/// Runs the same tests once for each way.
template <class Fixture> struct InEveryWay : Fixture, testing::WithParamInterface<Way> {
    InEveryWay() { this->Use(GetParam()); }
};
inline const auto everyWay = testing::Values(Way::Mouse, Way::Touch, Way::Keys, Way::Gaze, Way::Laser);
inline void PrintTo(Way way, std::ostream* out) {
    *out << std::array{"Mouse", "Touch", "Keys", "Gaze", "Laser"}[size_t(way)];
}

} // namespace lumora
