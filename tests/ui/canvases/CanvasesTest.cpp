/*
 * Checks how things in the tour turn, follow the head and fade, and how screen canvases scale and
 * take clicks. The fixtures build on each other: TurningTest puts the viewer in a headset with a
 * laser, FollowTest adds a follower with a root below it, and ScreenTest stays on the flat screen
 * with a panel. Time moves only when a test steps or runs the world, so a change to the head or
 * the rig shows after the next step.
 */
#include "state/skin/SkinEvents.h"
#include "ui/InterfaceWorld.h"
#include "ui/canvases/CanvasGroupFader.h"
#include "ui/canvases/CanvasPulse.h"
#include "ui/canvases/DynamicCanvasScaler.h"
#include "ui/canvases/FollowWithInterval.h"
#include "ui/canvases/HeadFollowers.h"
#include "ui/canvases/Orientation.h"
#include "ui/canvases/ScreenCanvas.h"
#include "ui/widgets/HoverRelays.h"
#include "xr/devices/ControllerButtons.h"

namespace lumora {
namespace {

// Serves for angles, directions and positions alike. It measures a plain distance, so 180 and -180
// degrees would count as far apart.
testing::AssertionResult Near(glm::vec3 found, glm::vec3 wanted) {
    if (glm::distance(found, wanted) < 0.01f) return testing::AssertionSuccess();
    return testing::AssertionFailure() << found.x << ", " << found.y << ", " << found.z;
}

struct TurningTest : InterfaceWorld {
    TurningTest() { Use(Way::Laser); }
    // Needs the head pose that Use has set. The step lets the components answer to the new pose
    // before the test looks at them.
    void TurnHead(float pitch, float yaw, float roll = 0) {
        script->next.head->rotation = Euler(pitch, yaw, roll);
        world.Step();
    }
    // Signed angles let a quarter turn to the left read as -90 instead of 270, as the tests write
    // it.
    glm::vec3 Angles() const {
        glm::vec3 angles = EulerAngles(thing.Rotation());
        return {WrapSigned(angles.x), WrapSigned(angles.y), WrapSigned(angles.z)};
    }
    Object& thing = Object::Create("Thing");
};

TEST_F(TurningTest, WhatMatchesTheCameraDoesNotRollWithIt) {
    thing.Add<MatchRotation>().matchRotation = true;
    // The same component below a canvas must leave the icon as it is, facing forward.
    Object& onCanvas = Object::Create("Icon", Canvas::CreateInWorld("Canvas", {10, 10}, 1).GetObject());
    onCanvas.Add<MatchRotation>().matchRotation = true;
    TurnHead(20, 50, 30);
    EXPECT_TRUE(Near(Angles(), {20, 50, 0}));
    EXPECT_TRUE(Near(onCanvas.Forward(), {0, 0, 1}));
}

TEST_F(TurningTest, EachAngleMayComeFromElsewhere) {
    thing.SetRotation(Euler(10, 0, 5));
    // Only the y axis gets a source, so the thing keeps its own 10 and 5 on the other two,
    // whatever the head does.
    thing.Add<MatchRotationAxis>().objectForYAxis = rig.head;
    TurnHead(20, 50, 30);
    EXPECT_TRUE(Near(Angles(), {10, 50, 5}));
}

TEST_F(TurningTest, ThingsFaceTheViewerLieFlatOrSpin) {
    Object &sign = Object::Create("Sign"), &rose = Object::Create("Rose", thing), &wheel = Object::Create("Wheel");
    // The viewer stands to the left and higher up. The expected -90 degrees of yaw with no pitch
    // shows that the thing turns towards the viewer but stays upright.
    thing.SetPosition({30, -20, 0});
    thing.Add<LookAtCameraUp>();
    // The place is 5 away from the origin, so the expected direction (-0.6, 0.8, 0) is the place
    // divided by 5, pointing outwards.
    sign.SetPosition({-3, 4, 0});
    sign.Add<KeepItemHorizontal>();
    rose.Add<KeepNorth>();
    auto& spin = wheel.Add<RotationAnimation>();
    spin.speed = 90;
    spin.clockWise = true;
    // Four steps of 0.25 seconds at 90 degrees a second make a quarter turn, which brings the top
    // of the wheel from up to the right. The rose must point north although its parent turns in
    // the meantime.
    for (int i = 0; i < 4; i++) world.Step(0.25);
    EXPECT_TRUE(Near(Angles(), {0, -90, 0}));
    EXPECT_TRUE(Near(sign.Forward(), {-0.6f, 0.8f, 0}));
    EXPECT_TRUE(Near(rose.Up(), {0, 0, 1}));
    EXPECT_TRUE(Near(wheel.Up(), {1, 0, 0}));
}

TEST_F(TurningTest, PanAndTiltCountAsInATour) {
    for (bool scales : {false, true}) {
        auto& placer = Object::Create("Placer").Add<PanTiltDistance>();
        // A positive pan goes to the left and a positive tilt up: x is -10 * cos 30 = -8.66, and y
        // is 10 * sin 30 = 5.
        placer.pan = 90, placer.tilt = 30, placer.distance = 10;
        placer.scaleWithDistance = scales, placer.scaleMultiplier = 2, placer.autoUpdate = true;
        world.Step();
        Object& placed = placer.GetObject();
        EXPECT_TRUE(Near(placed.Position(), {-8.66f, 5, 0}));
        // The length of a unit step along x gives the scale: the multiplier 2 alone, or 2 * 10
        // with the distance.
        EXPECT_NEAR(glm::distance(placed.ToWorld({1, 0, 0}), placed.Position()), scales ? 20 : 2, 0.01);
    }
}

struct FollowTest : TurningTest {
    using Mode = FollowWithInterval::FollowMode;
    FollowWithInterval& follow = thing.Add<FollowWithInterval>();
    Object& root = Object::Create("Root", thing);
};

TEST_F(FollowTest, EachAxisFollowsInItsOwnWay) {
    // The pan is fixed to the world, so the head's 70 doesn't count and the offset 30 gives -30.
    // The tilt has no named mode and goes with the head: 20 - 5 = 15. Both offsets count against
    // the angles, as pan and tilt do in a tour.
    follow.Init(root, {.panFollowMode = follow.ModeNamed("world"),
                       .tiltFollowMode = follow.ModeNamed(""),
                       .panOffset = 30,
                       .tiltOffset = 5});
    TurnHead(20, 70);
    EXPECT_TRUE(Near(Angles(), {15, -30, 0}));
}

TEST_F(FollowTest, ComesAheadWhenShownAndForgetsDragsWithTheNextNode) {
    follow.Init(root, {.panFollowMode = Mode::OnShow, .tiltFollowMode = Mode::World});
    TurnHead(0, 40);
    // The drag is added to the direction taken when the thing was shown: 40 + 20 = 60, while the
    // head has gone on to 100.
    follow.panDragOffset = 20;
    TurnHead(0, 100);
    EXPECT_TRUE(Near(Angles(), {0, 60, 0}));
    // The event acts at once, without a step, and drops the drag: 100 and not 120.
    SkinEvents::InvokeEvent("nodechanged");
    EXPECT_TRUE(Near(Angles(), {0, 100, 0}));
    root.SetActive(false);
    TurnHead(0, -50);
    root.SetActive(true);
    world.Step();
    EXPECT_TRUE(Near(Angles(), {0, -50, 0}));
}

TEST_F(FollowTest, StandsBeforeWhoeverPutsTheHeadsetOn) {
    follow.Init(root, {.panFollowMode = Mode::OnShow, .tiltFollowMode = Mode::World});
    TurnHead(0, 40);
    // The node changes while the follower is off. Once on again, it must take the direction of the
    // head at that time, 100, and not the old 40.
    follow.SetEnabled(false); // on the screen
    SkinEvents::InvokeEvent("nodechanged");
    follow.SetEnabled(true);
    TurnHead(0, 100);
    EXPECT_TRUE(Near(Angles(), {0, 100, 0}));
    for (auto* event : {&ControllerButtons::headsetWornEvent, &ControllerButtons::headsetCentredEvent}) {
        // The drag tells whether the event worked. Without it the thing would be 20 degrees off,
        // at 120 in the first round and at -30 in the second.
        follow.panDragOffset = 20;
        (*event)();
        TurnHead(0, -50);
        EXPECT_TRUE(Near(Angles(), {0, -50, 0}));
        TurnHead(0, 100);
    }
}

TEST_F(FollowTest, TurnsWithTheRigAndKeepsItsPlaceThere) {
    follow.Init(root, {.panFollowMode = Mode::OnShow, .tiltFollowMode = Mode::World, .turnsWithRig = true});
    TurnHead(0, 40);
    follow.panDragOffset = 20;
    // The 60 is the head's 40 plus the drag of 20, and the heading of the rig comes on top: 105,
    // then 410, which is 50.
    for (float heading : {45, 350}) {
        rig.rig->SetRotation(Euler(0, heading, 0));
        world.Step();
        EXPECT_TRUE(Near(Angles(), {0, WrapSigned(60 + heading), 0}));
    }
    rig.rig->SetRotation(Euler(0, 100, 0));
    SkinEvents::InvokeEvent("nodechanged");
    world.Step();
    // The 140 is the rig's 100 plus the head's 40, and the drag is gone.
    EXPECT_TRUE(Near(Angles(), {0, 140, 0})) << "before the eyes, and not turned twice";
}

TEST_F(FollowTest, HoldsStillUnderAPointerAndAWhileAfter) {
    Rectangle& canvas = Canvas::CreateInWorld("Canvas", {100, 100}, 0.04f, &root);
    canvas.GetObject().SetLocalPosition({0, 0, 2});
    Look::AddPanel(canvas);
    follow.Init(root, {.freezeWhenHovered = true});
    auto& aim = script->next.controllers.right->aim->rotation;
    // Aims straight ahead at the panel, which is 4 wide and stands 2 before the root. As long as
    // the laser rests on it, the turned head must not move it, not even after 5 seconds.
    aim = Euler(0, 0, 0);
    world.Run(0.1);
    TurnHead(0, 40);
    world.Run(5);
    aim = Euler(80, 0, 0);
    // The pointer has left, but the thing waits. It is still in place after 2.8 seconds and has
    // caught up after 3.2.
    world.Run(2.8);
    EXPECT_TRUE(Near(Angles(), {0, 0, 0}));
    world.Run(0.4);
    EXPECT_TRUE(Near(Angles(), {0, 40, 0}));
}

TEST_F(FollowTest, AHotspotsCanvasWalksAlongButNotIntoTheMenu) {
    follow.Init(root, {.lockToCameraPosition = true});
    TurnHead(0, 40);
    glm::vec3 eye = Camera::Main()->GetObject().Position();
    // The jump stands for the way into the menu. The canvas must stay where the eye was before it.
    rig.rig->SetPosition({2000, 0, 0});
    world.Step();
    EXPECT_TRUE(Near(thing.Position(), eye));
    EXPECT_TRUE(Near(Angles(), {0, 0, 0}));
}

struct ScreenTest : InterfaceWorld {
    Rectangle& canvas = ScreenCanvas::Create("Canvas", Look::ScreenOrder::Tour);
    Rectangle& panel = Look::AddPanelColumn("Panel", canvas, 400);
    CanvasGroup& group = panel.GetObject().Add<CanvasGroup>();
};

TEST_F(ScreenTest, EachKindOfDeviceHasItsSizeAndOnlyADesktopKeepsItBesideAHeadset) {
    Use(Way::Laser);
    // The scale is the screen's height of 720 divided by the height for the brand: 1, 1.2 and
    // 0.45.
    for (auto [brand, height] :
         {std::pair(XRDeviceBrand::Standalone, 720), {XRDeviceBrand::Tablet, 600}, {XRDeviceBrand::Quest, 1600}}) {
        LumoraConfig::Get().buildForBrand = brand;
        Rectangle& made = ScreenCanvas::Create("Other", 0);
        world.Step();
        EXPECT_EQ(made.Get<Canvas>()->Enabled(), brand == XRDeviceBrand::Standalone);
        EXPECT_FLOAT_EQ(made.Get<Canvas>()->UnitScale(), 720.0f / float(height));
    }
}

TEST_F(ScreenTest, WhatBelongsToTheMenuLetsClicksThroughInATour) {
    canvas.Get<ScreenCanvas>()->menuOnlyCanvasGroups.push_back(panel.GetObject());
    for (AppState state : {AppState::Tour, AppState::Menu}) {
        StateManager::appState = state;
        world.Step();
        // The middle of the screen lies on the panel, so nothing may be hit there in a tour, and
        // something must be in the menu.
        EXPECT_EQ(pointers.AllAt({640, 360}).empty(), state == AppState::Tour);
    }
}

TEST_F(ScreenTest, TheUsersSizeShowsAtOnceAndIsKeptWhenConfirmed) {
    auto stored = [] { return KeyValueStore::Get().GetFloat("CanvasScalerRefResolution"); };
    // The stored value is above the limit, so the field shows 2400, but the store keeps 5000 until
    // the user confirms.
    KeyValueStore::Get().SetFloat("CanvasScalerRefResolution", 5000);
    auto& scaler = canvas.GetObject().Add<DynamicCanvasScaler>();
    auto& slider = Rectangle::Create("Slider", panel).GetObject().Add<Slider>();
    InputField& input = Look::AddField("Input", panel, 100);
    auto button = [&](const char* name) { return &Look::AddButton(name, panel, name).place->GetObject(); };
    scaler.scaleSlider = slider.GetObject();
    scaler.scaleInput = input.GetObject();
    scaler.okButton = button("OK");
    scaler.cancelButton = button("Cancel");
    scaler.resetButton = button("Reset");
    world.Step();
    EXPECT_EQ(input.Text(), "2400");

    // Too small a number becomes the lower limit, 640. Text that is no number leaves the 640 from
    // before, and a fraction is cut off.
    for (auto [typed, shown] : {std::pair("100", "640"), {"abc", "640"}, {"800.5", "800"}}) {
        input.Activate();
        input.SetText(typed);
        Press(Key::Enter);
        EXPECT_EQ(input.Text(), shown);
    }
    // Halfway between 640 and 2400 lies 1520. The canvas takes it at once, but the store doesn't.
    slider.SetValue(0.5f);
    world.Step();
    EXPECT_NEAR(canvas.Size().y, 1520, 0.1);
    EXPECT_EQ(stored(), 5000);
    // OK stores 1520. Reset moves the slider to its end without storing, so Cancel can go back to
    // 1520, which is 0.5 on the slider.
    for (std::string name : {"OK", "Reset"}) Work("Canvas/Panel/" + name);
    EXPECT_EQ(slider.Value(), 1);
    Work("Canvas/Panel/Cancel");
    EXPECT_EQ(slider.Value(), 0.5f);
    EXPECT_EQ(stored(), 1520);
}

TEST_F(ScreenTest, WhatIsShownAgainWhileItFadesOutStays) {
    CanvasGroupFader::Hide(&group, 0.5f);
    // Stops in the middle of the fade. Clicks are already let through, although the group is still
    // partly visible.
    world.Run(0.3);
    EXPECT_FALSE(group.blocksRays);
    CanvasGroupFader::Show(&group, 0.5f);
    // Runs well past the time at which the first fade would have ended, so a hiding that was still
    // pending would show.
    world.Run(1);
    EXPECT_TRUE(CanvasGroupFader::IsShown(&group) && group.alpha == 1);
    CanvasGroupFader::Hide(&group, 0.5f);
    world.Run(1);
    EXPECT_FALSE(CanvasGroupFader::IsShown(&group));
}

TEST_F(ScreenTest, APulseNeverVanishes) {
    panel.GetObject().Add<CanvasPulse>();
    // The pulse goes by the clock, so the test starts at exactly 2 seconds. From there the alpha
    // rises from 0.3 to 1 in one second and falls back in the next, and 0.3 is its lowest value.
    world.Step(2 - Time::Now());
    for (float alpha : {0.3f, 0.65f, 1.0f, 0.65f, 0.3f}) {
        EXPECT_NEAR(group.alpha, alpha, 0.001);
        world.Step(0.5);
    }
}

TEST_F(ScreenTest, GoingFromOneControlToTheNextIsNoLeaving) {
    std::string heard;
    int alive = 0;
    panel.GetObject().Add<AutoHideCanvas>().onInactivity.Add(panel, [&] { heard += "idle "; });
    panel.GetObject().Add<HoverTimeout>().hoverEvent.Add(panel, [&] { alive++; });
    auto& screen = panel.GetObject().Add<ScreenResponder>();
    screen.clickOnFocus = true;
    screen.screenOver.Add(panel, [&] { heard += "over "; });
    screen.screenOut.Add(panel, [&] { heard += "out "; });
    auto first = Look::AddButton("First", panel, "1"), second = Look::AddButton("Second", panel, "2");
    world.Step();
    auto leaveFor = [&](double seconds) {
        world.input.MoveMouse({10, 10});
        world.Run(seconds);
    };
    Point(first.place->GetObject());
    // Four seconds away count as leaving but not yet as inactivity, so "idle" is missing after the
    // first "out".
    leaveFor(4);
    // Twelve seconds on two buttons of the same panel give a single "over": the change between
    // them is neither an "out" nor a new "over".
    for (auto& parts : {first, second}) {
        Point(parts.place->GetObject());
        world.Run(6);
    }
    EXPECT_GT(alive, 700);
    // Lets the leaving take effect before the count starts again from zero, so that a last hover
    // doesn't slip into it.
    leaveFor(0.1);
    alive = 0;
    // Long enough for the inactivity to be told, and it must be told only once.
    leaveFor(20);
    EXPECT_EQ(heard, "over out over out idle ");
    EXPECT_EQ(alive, 0);
}

} // namespace
} // namespace lumora
