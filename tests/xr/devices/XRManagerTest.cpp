/*
 * Follows XRManager from the flat view into the headset and back, with a scripted headset that can
 * also be broken. Starting and stopping take time, so the tests let 0.3 seconds pass before they
 * look at the cameras. The manager decides which camera is the main one, carries the direction of
 * view across the switch and tells its listeners in a fixed order. Field of view, zoom and the
 * watch over a lost viewer are checked on the same rig, as they share its cameras and position.
 */
#include "foundation/edition/Customization.h"
#include "state/skin/SkinEvents.h"
#include "state/tour/Navigator.h"
#include "xr/Viewer.h"
#include "xr/turning/PinchAndZoom.h"

namespace lumora {
namespace {

class XR : public testing::Test, protected Viewer {
protected:
    XRManager& manager = XRManager::The();
};

TEST_F(XR, BeginsFlatAndSeesThroughTheHeadsetWhileItRuns) {
    EXPECT_TRUE(XRManager::startupComplete);
    EXPECT_FALSE(XRManager::vrActive);
    EXPECT_EQ(Camera::Main(), rig.centre.Get());
    EXPECT_EQ(rig.centre->fieldOfView, 60);

    std::vector<std::string> told;
    manager.enterXREvent.Add(manager, [&] { told.push_back("enter"); });
    manager.exitXREvent.Add(manager, [&] { told.push_back("exit"); });
    manager.xrActiveStateChange.Add(manager, [&](bool on) { told.push_back(on ? "on" : "off"); });
    SkinEvents::RegisterGlobalEvent(manager, "ismobile", [&] { told.push_back("skin"); });
    script->next.head = Pose{{0.5f, 1.7f, 0}, Euler(10, 90, 0)};
    manager.StartXR();
    // The second start comes while the first is under way. It is refused with a log line and must
    // not add events to the list below.
    manager.StartXR();
    EXPECT_TRUE(device.Logged("still busy"));
    device.Run(0.3);
    EXPECT_TRUE(XRManager::vrActive);
    EXPECT_FALSE(manager.XrFailed());
    EXPECT_EQ(Camera::Main(), rig.left.Get());
    EXPECT_GT(glm::dot(rig.left->GetObject().Forward(), Euler(10, 90, 0) * glm::vec3(0, 0, 1)), 0.9999f);
    // The eyes stand 0.063 apart, the distance between the two rendering positions.
    EXPECT_NEAR(glm::distance(rig.left->GetObject().Position(), rig.right->GetObject().Position()), 0.063f, 1e-5);
    EXPECT_LT(glm::length(rig.head->Position()), 1e-5f) << "a step aside must not leave the panorama's middle";

    manager.ToggleVR();
    device.Run(0.3);
    EXPECT_FALSE(headset.Running());
    EXPECT_EQ(Camera::Main(), rig.centre.Get());
    // The head was turned by 90 degrees and tilted by 10. On the screen the turn remains, so
    // forward is along x, and the tilt is dropped.
    EXPECT_GT(rig.centre->GetObject().Forward().x, 0.9999f) << "level, in the same direction";
    // On both ways the skin hears of the change first, then the enter or exit listeners, and last
    // those of the state change.
    EXPECT_EQ(told, (std::vector<std::string>{"skin", "enter", "on", "skin", "exit", "off"}));
}

TEST_F(XR, WhatTheScreenShowsIsAheadInTheHeadsetAndInASimulatedOne) {
    for (bool simulated : {false, true}) {
        script->broken = simulated;
        script->next.head = Pose{{0, 1.6f, 0}};
        rig.rig->SetRotation(Euler(0, 70, 0));
        // Rig and head are turned differently on purpose, and the scripted head pose has no turn
        // of its own. The direction survives only if the switch makes up for the difference.
        rig.head->SetRotation(Euler(0, -130, 0));
        glm::vec3 before = rig.head->Forward();
        manager.StartXR();
        device.Run(0.3);
        EXPECT_GT(glm::dot(rig.head->Forward(), before), 0.9999f) << simulated;
        manager.StopXR();
        device.Run(0.3);
        EXPECT_GT(glm::dot(rig.head->Forward(), before), 0.9999f) << simulated;
    }
}

TEST_F(XR, WithoutAHeadsetItsViewIsSimulated) {
    script->broken = true;
    SplashController::pauseSplash = true;
    manager.StartXR();
    device.Run(0.3);
    EXPECT_TRUE(XRManager::vrActive && manager.XrFailed() && !manager.InitInProgress());
    // Starting lifts the pause of the splash even though no headset was found.
    EXPECT_FALSE(SplashController::pauseSplash);
    manager.StopXR();
    device.Run(0.3);
    EXPECT_FALSE(XRManager::vrActive);
}

TEST_F(XR, ANodeThatNeverLoadsHoldsTheSwitchUpForTwentySeconds) {
    NodeState::ShowTiles();
    // Loading begins and is never finished, so the switch has to wait. It is still waiting after
    // 19 seconds and has given up after 21.
    NodeState::Begin("a", 0);
    manager.StartXR();
    device.Run(19);
    EXPECT_FALSE(XRManager::vrActive);
    device.Run(2);
    EXPECT_TRUE(XRManager::vrActive);
    EXPECT_TRUE(device.Logged("timed out"));
}

TEST_F(XR, MenuAndTourKeepTheirOwnFieldOfView) {
    manager.SetCameraFov(75, 0, true);
    EXPECT_EQ(rig.centre->fieldOfView, 75);
    StateManager::appState = AppState::Menu;
    // Negative values bring back the kept setting, here the menu's 60 and not the tour's 75.
    manager.SetCameraFov(-1, -1, false);
    EXPECT_EQ(rig.centre->fieldOfView, 60);
    manager.SetCameraFov(90, 1, true); // the field of view is horizontal; the menu is shown
    EXPECT_EQ(rig.centre->fieldOfView, 60);
    StateManager::appState = AppState::Tour;
    manager.SetCameraFov(-1, -1, true);
    // The 90 degrees set during the menu were kept for the tour. They are horizontal, and on 800
    // by 600 pixels the vertical angle is 2 * atan(tan(45) * 600 / 800) = 73.74.
    EXPECT_NEAR(rig.centre->fieldOfView, 73.74f, 0.01f);
}

TEST_F(XR, ATourThatWasOpenedInTheHeadsetLooksOnTheScreenAsItsAuthorWants) {
    manager.StartXR();
    device.Run(0.3);
    manager.SetCameraFov(75, 0, true);
    // While the headset runs, the author's 75 is only remembered; it is applied on the way out.
    EXPECT_EQ(rig.centre->fieldOfView, 90);
    manager.StopXR();
    device.Run(0.3);
    EXPECT_EQ(rig.centre->fieldOfView, 75);
}

TEST_F(XR, AViewerForgottenInTheDarkIsBroughtBack) {
    struct Answers : Navigator {
        void HideMenu() override { calls++; }
        int calls = 0;
    } navigator;
    navigator.PlugIn();
    SplashController::splashFinished = true;
    rig.rig->SetPosition({2099, 0, 0});
    device.Run(30);
    EXPECT_EQ(navigator.calls, 0);
    rig.rig->SetPosition({1000, 0, 0});
    NodeState::Begin("a", 0);
    // As long as a node loads, a long stay in the void is logged but the menu is left alone.
    device.Run(25);
    EXPECT_EQ(navigator.calls, 0);
    EXPECT_TRUE(device.Logged("loading takes > 20 seconds"));
    NodeState::Open();
    // With the node open, nothing explains the void any more, and the viewer is brought back once.
    device.Run(5);
    EXPECT_EQ(navigator.calls, 1);
    EXPECT_TRUE(device.Logged("Camera too long in void while nodes have finished loading"));
}

TEST_F(XR, WheelAndFingersZoomWithinBounds) {
    auto& zoom = *rig.head->Get<PinchAndZoom>();
    auto& settings = Customization::Get().appSettings;
    device.input.MoveMouse({400, 300});
    for (int i = 0; i < 3; i++) device.input.Wheel(1);
    // Zooming takes a while to reach its goal, so the value is read after half a second.
    device.Run(0.5);
    EXPECT_FLOAT_EQ(rig.centre->fieldOfView, 60 + 3 * settings.mouseZoomSpeed);
    EXPECT_EQ(rig.left->fieldOfView, rig.centre->fieldOfView);

    rig.SetFieldOfView(60);
    device.input.TouchDown(0, {300, 300});
    device.input.TouchDown(1, {500, 300});
    // The fingers must be seen 200 pixels apart before they move. Spreading them to 220 then takes
    // 20 * 0.1 = 2 degrees off the 60.
    device.Step();
    device.input.TouchMove(1, {520, 300});
    device.Run(0.5);
    EXPECT_FLOAT_EQ(rig.centre->fieldOfView, 58);

    // Only 2 degrees are left above the lower bound, so a single step in has to stop at it
    // exactly.
    rig.SetFieldOfView(settings.zoomMinBound + 2);
    zoom.ZoomIn();
    device.Run(0.5);
    EXPECT_EQ(rig.centre->fieldOfView, settings.zoomMinBound);
    for (int i = 0; i < 50; i++) zoom.ZoomOut();
    device.Run(1);
    EXPECT_EQ(rig.centre->fieldOfView, settings.zoomMaxBound);

    auto& panel = Canvas::CreateOnScreen("Panel");
    panel.GetObject().Add<Plate>();
    device.Step();
    device.input.Wheel(1);
    device.Run(0.5);
    EXPECT_EQ(rig.centre->fieldOfView, settings.zoomMaxBound) << "the wheel belongs to the panel";
}

} // namespace
} // namespace lumora
