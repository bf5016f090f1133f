/*
 * Follows ControllerHandler as it decides which device points: mouse, touch, gaze, controllers,
 * hands or a watched user. The inputs are the brand, the preferences, the session and the scripted
 * devices; the results are the active name, the visible lasers and what the target in front of the
 * viewer has counted. Scripted devices are noticed when time passes, so a step or a run comes
 * between a change and its check. Locks and reasons to hide a laser lie on top of the choice: they
 * silence a pointer without forgetting which one was chosen.
 */
#include "xr/pointing/ControllerHandler.h"

#include "xr/PointingViewer.h"
#include "xr/pointing/GazeControl.h"
#include "xr/pointing/MouseCursorVisibility.h"

namespace lumora {
namespace {

class Pointing : public testing::Test, protected PointingViewer {
protected:
    static std::string_view Name() { return ControllerHandler::ActiveControllerName(); }
    // Asks for the object as well as the line, since a laser can go dark through either.
    static bool Shines(const Ref<Object>& pointer) { return pointer->Get<LineRenderer>()->ActiveAndEnabled(); }
    // Made after the base, which sets up the world it is placed in, so every test starts with one
    // target.
    Target& target = AddTarget();
};

TEST_F(Pointing, EachKindOfDeviceHasItsWay) {
    using enum XRDeviceBrand;
    // Flat cases come before those in VR, because the loop enters VR and does not leave it. A
    // cardboard viewer gets touch when flat, even if gaze is wanted, and gaze in VR, even if it is
    // not. A Pico without controllers or gaze has no pointer, hence the empty name.
    struct {
        XRDeviceBrand brand;
        bool vr, gazeWanted;
        std::string_view name;
    } cases[] = {
        {Standalone, false, false, "Mouse"},
        {Standalone, false, true, "Gaze"},
        {Tablet, false, true, "Touch"},
        {Cardboard, false, true, "Touch"},
        {Cardboard, true, false, "Gaze"},
        {Pico, true, true, "Gaze"},
        {Pico, true, false, ""},
    };
    for (auto& one : cases) {
        if (one.vr && !XRManager::vrActive) EnterVR();
        LumoraConfig::Get().buildForBrand = one.brand;
        preferences.gazeMode.SetForThisRun(one.gazeWanted);
        EXPECT_EQ(Name(), one.name) << int(one.brand);
        EXPECT_EQ(GazeControl::gazeActive, one.name == "Gaze");
    }
    handler->SetInput(InputModality::Mouse, PrimarySide::None, "test");
    EXPECT_EQ(Name(), "") << "a headset has no mouse";
}

TEST_F(Pointing, InASimulatedHeadsetTheMouseStandsIn) {
    LumoraConfig::Get().buildForBrand = XRDeviceBrand::Pico;
    // No preference changes here to make the handler look at the new brand, so it is asked to.
    handler->UpdateInput();
    script->broken = true;
    EnterVR();
    Click();
    EXPECT_EQ(target.clicks, 1);
}

TEST_F(Pointing, ControllersTakeOverFromTheMouseOnceTheyStay) {
    std::vector<Object*> gone;
    ControllerHandler::onPointerGone.Add(target, [&](Object* pointer) { gone.push_back(pointer); });
    device.input.MoveMouse({400, 300});
    EnterVR();
    Controller(Side::Right, 90);
    // Too short a stay to take over: the mouse keeps the target although a controller was there
    // for 0.15 seconds.
    device.Run(0.15);
    script->next.controllers.right.reset();
    device.Run(1);
    EXPECT_TRUE(gone.empty()) << "a flicker changes nothing";
    EXPECT_EQ(target.pointersOn, 1);

    Controller(Side::Right, 90);
    device.Run(0.3);
    EXPECT_EQ(Name(), "Right");
    // The controller points 90 degrees aside and the mouse no longer counts, so nothing is on the
    // target.
    EXPECT_EQ(target.pointersOn, 0);
    Click();
    Tap(Controller(Side::Right).trigger);
    EXPECT_EQ(target.clicks, 1) << "the trigger's, not the mouse's";

    script->next.controllers.right.reset();
    device.Run(0.3);
    EXPECT_EQ(Name(), "Mouse");
    // The mouse has no object and is reported as null when the controllers take over. Both
    // controllers are reported when it returns, though only the right one was active.
    EXPECT_EQ(gone, (std::vector{(Object*)nullptr, handler->leftController.Get(), handler->rightController.Get()}));
}

TEST_F(Pointing, TheOtherTriggerTakesTheLaserWithoutClicking) {
    auto& left = Controller(Side::Left);
    Controller(Side::Right, 90);
    EnterVR();
    EXPECT_TRUE(Shines(handler->rightController) && !Shines(handler->leftController));
    // The left controller already aims at the target, so a click would be counted. This pull is
    // spent on taking the laser, and the next one clicks.
    Tap(left.trigger);
    EXPECT_EQ(Name(), "Left");
    EXPECT_TRUE(Shines(handler->leftController) && !Shines(handler->rightController));
    EXPECT_EQ(target.clicks, 0);
    Tap(left.trigger);
    EXPECT_EQ(target.clicks, 1);
}

TEST_F(Pointing, ALostControllerHandsOverUnlessBothAreInUse) {
    Controller(Side::Left);
    auto& right = Controller(Side::Right);
    EnterVR();
    right.aim.reset();
    device.Run(0.7);
    // The laser goes out at once, but the side is kept for 0.7 seconds in case the controller
    // returns. By 0.8 seconds the other one has it.
    EXPECT_EQ(Name(), "Right");
    EXPECT_FALSE(Shines(handler->rightController));
    device.Run(0.1);
    EXPECT_EQ(Name(), "Left");

    preferences.useDualControllers.SetForThisRun(true);
    Controller(Side::Right);
    device.Step();
    EXPECT_EQ(target.pointersOn, 2);
    script->next.controllers.left->aim.reset();
    // With both in use there is nothing to hand over, so the left side stays active even long
    // after its aim was lost.
    device.Run(2);
    EXPECT_EQ(Name(), "Left");
}

TEST_F(Pointing, HandsPinchAndStandInForEachOther) {
    Controller(Side::Right).aim.reset(); // the controller is on the table
    auto& right = Hand(Side::Right);
    EnterVR();
    EXPECT_EQ(Name(), "RightHand");
    Tap(right.pinching);
    EXPECT_EQ(target.clicks, 1);

    Hand(Side::Left);
    device.Step();
    EXPECT_TRUE(handler->IsSideActive(PrimarySide::Left));
    script->next.hands.right.reset();
    // Hands change over at the next step, without the delay that controllers get.
    device.Step();
    EXPECT_EQ(Name(), "LeftHand");
    EXPECT_EQ(ControllerHandler::activeController, handler->leftHandTracking);

    preferences.useHands.SetForThisRun(false);
    // The side outlives the hands: the left hand gives way to the left controller, which is not
    // there and so points at nothing.
    EXPECT_EQ(Name(), "Left");
    EXPECT_EQ(target.pointersOn, 0);
}

TEST_F(Pointing, NothingOpensAGuidesLock) {
    auto& right = Controller(Side::Right);
    EnterVR();
    right.trigger = true;
    device.Step();
    handler->LockControllers();
    // Locks are not counted. A single unlock below ends both.
    handler->LockControllers();
    std::function<void()> tries[] = {
        [&] { World::Get().Focus(false), World::Get().Focus(true); },
        [&] { handler->SuppressInputVisuals("compass", PrimarySide::Left, InputSuppressionScope::Laser); },
        [&] { handler->ClearInputSuppression("compass"); },
        [&] { preferences.useDualControllers.SetForThisRun(true); },
        [&] { ControllerHandler::DisableInteractor(), ControllerHandler::EnableInteractor(); },
        [&] { handler->ActivatePlayer(true, true); },
        [&] { UseGaze(); },
    };
    // The attempts build on each other without a new lock in between, so a later one also meets
    // what the earlier ones changed. The message gives the index of the attempt that got through.
    for (auto& attempt : tries) {
        attempt();
        Tap(right.trigger);
        Click();
        EXPECT_FALSE(Shines(handler->rightController) || target.pointersOn || target.clicks) << &attempt - tries;
    }
    EXPECT_EQ(Name(), "Right");
    EXPECT_FALSE(pointers.keysAllowed);

    handler->UnlockControllers();
    // The gaze asked for during the lock takes effect now. Resting on the target takes 2 seconds
    // to click, so 2.1 give exactly one.
    device.Run(2.1);
    EXPECT_EQ(Name(), "Gaze");
    EXPECT_FALSE(handler->rightController->Active());
    EXPECT_EQ(target.clicks, 1);
}

TEST_F(Pointing, AnOpenQuestionLiftsTheLock) {
    ScriptedSession session;
    session.status.locked = true;
    Customization::Get().appQuestionSettings.allowQuestionsWhenControlled = true;
    // Closing the question has to bring the lock back, which the third pass checks.
    for (bool open : {false, true, false}) {
        handler->SetControllerAvailability(open);
        Click();
        EXPECT_EQ(std::exchange(target.clicks, 0), open);
    }
}

TEST_F(Pointing, LasersAreAwayForAsLongAsAReasonStands) {
    Controller(Side::Right);
    EnterVR();
    using enum InputSuppressionScope;
    // Each reason has a way to begin and to end. The splash differs by hiding the laser while it
    // still points. The compass ends its hold on the right side by naming the left: a new request
    // under the same name replaces the old one.
    struct {
        const char* reason;
        std::function<void()> begin, end;
        bool stillPoints = false;
    } reasons[] = {
        {"dark", [] { StateManager::fadeState = FadeState::FadingToBlack; },
         [] { StateManager::fadeState = FadeState::FadingFromBlack; }},
        {"splash", [] { SplashController::splashFinished = false; }, [] { SplashController::splashFinished = true; },
         true},
        {"focus", [] { World::Get().Focus(false); }, [] { World::Get().Focus(true); }},
        {"magnifier", ControllerHandler::DisableInteractor, ControllerHandler::EnableInteractor},
        {"compass", [&] { handler->SuppressInputVisuals("compass", PrimarySide::Right, Laser); },
         [&] { handler->SuppressInputVisuals("compass", PrimarySide::Left, All); }},
    };
    for (auto& one : reasons) {
        SCOPED_TRACE(one.reason);
        one.begin();
        device.Run(0.1);
        EXPECT_FALSE(Shines(handler->rightController));
        // One pointer can be on the target, so the flag stands for a count of 1 or 0.
        EXPECT_EQ(target.pointersOn, one.stillPoints);
        one.end();
        device.Step();
        EXPECT_TRUE(Shines(handler->rightController) && target.pointersOn == 1);
    }
    PerSide<Ref<Object>> models{Object::Create("Model", *handler->leftController),
                                Object::Create("Model", *handler->rightController)};
    for (Side side : bothSides) handler->RegisterControllerModel(*models[side]);
    device.Step();
    // The compass's last request still stands and covers everything on the left side, so the left
    // model is hidden and the right one shown.
    EXPECT_FALSE(models.left->Active());
    EXPECT_TRUE(models.right->Active());
    ControllerHandler::ToggleController();
    device.Step();
    EXPECT_FALSE(models.right->Active());
}

TEST_F(Pointing, TellsWhereThePointerEnds) {
    device.input.MoveMouse({400, 0});
    device.Step();
    // The cursor is at the edge of the screen, half of the 60 degree field of view away from the
    // middle.
    EXPECT_NEAR(ControllerHandler::mouseDirection.x, 30, 0.01);

    Controller(Side::Right);
    EnterVR();
    // This distance ends at the target's surface; without a target the laser runs to the length
    // set below.
    EXPECT_NEAR(ControllerHandler::controllerTargetDistance, 4.5, 0.01) << "on the target";
    ControllerHandler::SetLaserDistance(10);
    rig.rig->SetRotation(Euler(0, 90, 0));
    script->next.controllers.right->aim->rotation = Euler(-10, -120, 0);
    device.Step();
    // Angles are in world terms and wrap into 0 to 360: the rig's 90 and the controller's -120
    // give -30, shown as 330, and a tilt of -10 is shown as 350.
    EXPECT_NEAR(ControllerHandler::controllerPan, 330, 0.01);
    EXPECT_NEAR(ControllerHandler::controllerTilt, 350, 0.01);
    EXPECT_NEAR(ControllerHandler::viewerPan, 90, 0.01);
    // Points are local to the controller, so the end lies straight ahead whichever way it is
    // turned.
    EXPECT_EQ(ControllerHandler::activeLine->Points().back(), glm::vec3(0, 0, 10));
    // No left controller was scripted, so there is no ray to give.
    EXPECT_FALSE(handler->TryGetControllerRayData(*handler->leftController));
}

TEST_F(Pointing, AWatchedUsersGazeClicksNothingHereAndEndsWithTheWatching) {
    ScriptedSession session;
    session.status.viewing = true;
    handler->ActivatePlayer(false);
    EXPECT_EQ(Name(), "Mouse");
    handler->ActivatePlayer(true, true);
    device.Run(1);
    EXPECT_EQ(Name(), "Player");
    // One second of the 2 that a click takes is half the way.
    EXPECT_NEAR(GazeControl::GazeProgress(target.GetObject()), 0.5, 0.03);
    device.Run(2);
    // Three seconds have passed in all, well beyond a full turn of the progress, and still nothing
    // may be clicked.
    EXPECT_EQ(target.clicks, 0);
    handler->SetInput(InputModality::Mouse, PrimarySide::None, "LiveView");
    EXPECT_FALSE(GazeControl::gazeActive);
}

TEST_F(Pointing, TheCursorIsAHandOverWhatWouldAnswer) {
    auto& cursor = *handler->Get<MouseCursorVisibility>();
    auto handAt = [&](glm::vec2 pixel) {
        device.input.MoveMouse(pixel);
        // The cursor's shape follows the pointer at the next step, not at the move itself.
        device.Step();
        return cursor.ShowsHand();
    };
    EXPECT_TRUE(handAt({400, 300}));
    EXPECT_FALSE(handAt({100, 300}));
    // This filter turns every object away, so the target under the cursor would not answer and
    // gets no hand.
    pointers.filter = [](auto&) { return false; };
    EXPECT_FALSE(handAt({400, 300})) << "behind a dialog";
}

} // namespace
} // namespace lumora
