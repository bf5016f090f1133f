/*
 * Turns the view by mouse, fingers and arrow keys and checks the head's direction, often against
 * rays through pixels. Look sets a starting direction and At gives the world direction seen at a
 * pixel. Press, Move and Release each run one step, so a value from before the input has to be
 * read before the call. Pixel y counts upwards.
 */
#include "engine/graphics/Collider.h"
#include "foundation/ports/ViewDistances.h"
#include "xr/Viewer.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

class CameraRotation : public testing::Test, protected Viewer {
protected:
    // Positive pan turns left and positive tilt up, against the signs of the Euler angles: Look(0,
    // -15) gives an x angle of 15.
    void Look(float pan, float tilt) { rig.head->SetLocalRotation(Euler(-tilt, -pan, 0)); }
    glm::vec3 At(glm::vec2 pixel) const { return rig.centre->ScreenRay(pixel).direction; }
    glm::vec3 Angles() const { return EulerAngles(rig.head->Rotation()); }
    void Press(glm::vec2 pixel) {
        device.input.MoveMouse(pixel);
        device.input.Press();
        device.Step();
    }
    void Move(glm::vec2 pixel) {
        device.input.MoveMouse(pixel);
        device.Step();
    }
    void Release() {
        device.input.Release();
        device.Step();
    }
};

TEST_F(CameraRotation, TheGrabbedPointFollowsThePointer) {
    struct {
        float pan, tilt, fov;
        glm::vec2 from, to;
    } drags[] = {
        {0, 0, 60, {400, 300}, {700, 500}},    {-120, 30, 60, {100, 100}, {600, 150}},
        {0, -40, 90, {700, 500}, {50, 300}},   {77, 20, 15, {10, 590}, {790, 10}},
        {0, 60, 60, {400, 100}, {500, 90}},    {0, 85, 60, {400, 590}, {300, 560}}, // over the pole
        {50, -30, 60, {400, 100}, {400, 500}},
    };
    for (auto& drag : drags) {
        SCOPED_TRACE(fmt::format("pan {} tilt {} fov {}", drag.pan, drag.tilt, drag.fov));
        Look(drag.pan, drag.tilt);
        rig.SetFieldOfView(drag.fov);
        glm::vec3 grabbed = At(drag.from);
        Press(drag.from);
        for (int step = 1; step <= 20; step++) {
            glm::vec2 pixel = glm::mix(drag.from, drag.to, float(step) / 20);
            Move(pixel);
            glm::vec3 there = At(pixel);
            // The remainder of a full turn is compared, since headings of 179 and -179 degrees are
            // 2 apart and not 358. Height is checked just for the last drag in the table, which
            // goes straight up.
            ASSERT_NEAR(std::remainder(std::atan2(there.x, there.z) - std::atan2(grabbed.x, grabbed.z), 2 * M_PI), 0,
                        1e-4)
                << "step " << step;
            if (drag.from.x == drag.to.x) ASSERT_NEAR(there.y, grabbed.y, 1e-4) << "step " << step;
        }
        EXPECT_NEAR(WrapSigned(Angles().z), 0, 0.01) << "the view stays level";
        for (int i = 0; i < 20; i++) device.Step();
        glm::vec3 still = rig.head->Forward();
        Release();
        EXPECT_LT(glm::distance(rig.head->Forward(), still), 1e-6f) << "who stops first lets go without a throw";
    }
}

TEST_F(CameraRotation, LookingAroundNeverEndsAtTheGround) {
    Look(0, -15);
    for (int drag = 0; drag < 5; drag++) {
        Press({400, 150});
        // At the same tilt, a downward ray near the side of the view is flatter than one in the
        // middle. Holding the grabbed point's height would therefore tip the view further down
        // with each sideways drag, so the tilt has to stay as it was.
        for (int x = 400; x >= 20; x -= 20) Move({x, 150});
        Release();
        device.Run(1);
    }
    EXPECT_NEAR(WrapSigned(Angles().x), 15, 0.01);
}

TEST_F(CameraRotation, GoesOnGentlyAndStops) {
    rig.rig->SetPosition(ViewDistances::menuPosition);
    Press({300, 300});
    for (int i = 1; i <= 20; i++) Move({300 + 10 * i, 300});
    float before = Angles().y;
    Release();
    float first = WrapSigned(Angles().y - before);
    EXPECT_LT(first, -0.5f);
    EXPECT_GT(first, -1.2f);
    device.Run(2);
    float whole = WrapSigned(Angles().y - before);
    // A turn that loses a tenth in each step adds up to 1 / (1 - 0.9) = 10 times its first step:
    // -0.8 degrees would become -8.
    EXPECT_NEAR(whole / first, 10, 0.5);
    before = Angles().y;
    device.Run(1);
    EXPECT_EQ(Angles().y, before);
    EXPECT_EQ(Angles().x, 0);
}

TEST_F(CameraRotation, TiltStopsAtThePolesAndNothingSpins) {
    Look(0, 80);
    Press({400, 500});
    for (int y = 500; y >= 0; y -= 20) Move({400, y});
    EXPECT_NEAR(rig.head->Forward().y, 1, 1e-5);
    EXPECT_NEAR(WrapSigned(Angles().y), 0, 0.1);
    for (int x = 400; x <= 500; x += 5) {
        glm::vec3 right = rig.head->Right();
        Move({x, 0});
        // 0.99 allows about 8 degrees of turn for a move of 5 pixels.
        EXPECT_GT(glm::dot(right, rig.head->Right()), 0.99f) << "no jump beside the pole";
    }
    Release();
    Press({400, 100});
    Move({400, 400});
    EXPECT_LT(rig.head->Forward().y, 0.95f) << "the way back is open";
}

TEST_F(CameraRotation, SlowFramesTurnTheViewAsFastOnesDo) {
    std::vector<glm::vec3> ends;
    for (int steps : {60, 1}) {
        Look(0, -85);
        Press({300, 250});
        for (int step = 1; step <= steps; step++)
            Move(glm::mix(glm::vec2(300, 250), {500, 270}, float(step) / float(steps)));
        // Close to straight down, the right vector shows the heading better than the forward one.
        // The 0.98 below allows about 11 degrees between 60 small moves and a single large one.
        ends.push_back(rig.head->Right());
        for (int i = 0; i < 20; i++) device.Step();
        Release();
    }
    EXPECT_GT(glm::dot(ends[0], ends[1]), 0.98f);
}

TEST_F(CameraRotation, TheInterfaceKeepsItsPressesAndAHotspotItsClicks) {
    struct Clicked : Component, PointerClick {
        void OnPointerClick(PointerEvent&) override { count++; }
        int count = 0;
    };
    Rectangle& panel = Canvas::CreateOnScreen("Panel");
    auto& side = Rectangle::Create("Side", panel).SetAnchors({0, 0}, {0.25f, 1});
    side.GetObject().Add<Plate>();
    Object& hotspot = Object::Create("Hotspot");
    hotspot.SetPosition({0, 0, 5});
    hotspot.Add<BoxCollider>().size = {2, 2, 0};
    auto& clicked = hotspot.Add<Clicked>();
    device.Step();

    Press({100, 300});
    Move({160, 300});
    Release();
    EXPECT_EQ(rig.head->Forward(), glm::vec3(0, 0, 1)) << "a press on the interface";

    Press({400, 300});
    Move({405, 300});
    Release();
    EXPECT_EQ(rig.head->Forward(), glm::vec3(0, 0, 1)) << "a click with an unsteady hand";
    EXPECT_EQ(clicked.count, 1);

    Press({400, 300});
    Move({415, 300});
    Move({435, 300});
    // A move of 5 pixels still counted as a click, so the view may lag at first. By 435 it must
    // have caught up, with the point from (400, 300) under the pointer again.
    EXPECT_LT(glm::distance(At({435, 300}), glm::vec3(0, 0, 1)), 1e-4f) << "a drag that begins on a hotspot";
    Release();
    EXPECT_EQ(clicked.count, 1);
}

TEST_F(CameraRotation, FollowsTheMouseWhenTheUserWantsIt) {
    preferences.reverseMouseDrag.SetForThisRun(true);
    device.input.MoveMouse({400, 300});
    // Alt takes the place of the mouse button here, and the view goes right and up with the mouse,
    // where a drag would turn it left and down.
    device.input.Press(Key::LeftAlt);
    device.Step();
    Move({500, 400});
    EXPECT_GT(rig.head->Forward().x, 0.1f);
    EXPECT_GT(rig.head->Forward().y, 0.1f);
}

TEST_F(CameraRotation, FingersHoldTheView) {
    device.input.TouchDown(0, {400, 300});
    device.Step();
    glm::vec3 grabbed = At({400, 300});
    device.input.TouchMove(0, {300, 350});
    device.Step();
    EXPECT_LT(glm::distance(At({300, 350}), grabbed), 0.03f);
    glm::vec3 forward = rig.head->Forward();
    // Were the view to follow the middle of the fingers without a new hold, it would jump by 200
    // pixels here, from (300, 350) to (500, 350).
    device.input.TouchDown(1, {700, 350});
    device.Step();
    device.input.TouchUp(0);
    device.Step();
    device.Step();
    EXPECT_LT(glm::distance(forward, rig.head->Forward()), 1e-5f) << "a finger that comes or goes turns nothing";
}

TEST_F(CameraRotation, ArrowKeysTurnAtTheSameSpeedAtAnyFrameRate) {
    std::vector<float> turned;
    for (double frame : {1.0 / 30, 1.0 / 120}) {
        Look(0, 0);
        device.input.Press(Key::Right);
        // Rounding may leave the sum of 30 or 120 frames just under 1; the lower bound keeps that
        // from adding a frame.
        for (double time = 0; time < 0.999; time += frame) device.Step(frame);
        device.input.Release(Key::Right);
        for (double time = 0; time < 1; time += frame) device.Step(frame);
        turned.push_back(Angles().y);
    }
    EXPECT_NEAR(turned[0], 60, 2);
    EXPECT_NEAR(turned[0], turned[1], 1);
    device.input.Press(Key::Up);
    // At the 60 degrees a second measured sideways, 3 s would make 180, so the view has to stop at
    // the pole.
    device.Run(3);
    EXPECT_NEAR(rig.head->Forward().y, 1, 1e-5);
}

} // namespace
} // namespace lumora
