/*
 * Drives stick turns, hand sweeps and the recentring for a viewer who lies down, through a
 * scripted headset. The helpers write the next input, step the device and let the tests compare
 * the rig's heading or the head's direction. Turns add up within a test, so each expectation
 * builds on the swipes before it. Preferences are set for the current run.
 */
#include "ui/canvases/ViewAids.h"

#include "foundation/language/LanguageTools.h"
#include "ui/canvases/Fades.h"
#include "ui/canvases/PanelCanvas.h"
#include "xr/PointingViewer.h"

namespace lumora {
namespace {

class ViewAids : public testing::Test, protected PointingViewer {
protected:
    ViewAids() {
        LanguageTools::Init();
        BuildViewAids(rig);
    }
    // Wrapped to a signed angle, so that a turn to the left from 0 reads as -30 and not as 330.
    float Heading() const { return WrapSigned(EulerAngles(rig.rig->Rotation()).y); }
    // The stick is pushed for one step and then let go. `pause` is the time before the next swipe,
    // which decides whether that one counts.
    void Swipe(glm::vec2 stick, double pause = 0.2) {
        Controller(Side::Right).stick = stick;
        device.Step();
        Controller(Side::Right).stick = glm::vec2(0);
        device.Run(pause);
    }
    // Two steps are needed, since it is the change from not worn to worn that counts.
    void PutOn() {
        for (bool worn : {false, true}) {
            script->next.worn = worn;
            device.Step();
        }
    }

    /// Turns the left hand from one heading to another. The hand is flat and upright, except for `roll`.
    void Swing(float from, float to, double seconds, float roll = 90) {
        HandState& hand = Hand(Side::Left);
        // At 60 frames a second, 0.8 s give 48 steps. The loop includes the last one, so the hand
        // really arrives at `to`. `seconds` must make at least one frame, because the count is a
        // divisor.
        int frames = int(seconds * 60);
        for (int frame = 0; frame <= frames; frame++) {
            glm::quat turn = Euler(0, glm::mix(from, to, float(frame) / float(frames)), roll);
            for (size_t joint = 0; joint < hand.joints.size(); joint++)
                hand.joints[joint] = Pose{turn * glm::vec3(0, 0, 0.01f * float(joint)), turn};
            device.Step();
        }
    }
};

TEST_F(ViewAids, AStickTurnsTheHeadsetsViewInSteps) {
    Hit(Key::Right);
    EXPECT_EQ(Heading(), 0) << "a flat view turns while the key is held, and does not jump afterwards";
    EnterVR();
    const float start = Heading();
    Swipe({0, 1});
    // The second swipe to the right comes 0.05 s after this one and is dropped, so one turn of 30
    // remains.
    Swipe({1, 0}, 0.05);
    Swipe({1, 0});
    EXPECT_NEAR(Heading(), start + 30, 0.01) << "up does not turn, nor a swipe that comes too soon";
    ReorientRig(true);
    ReorientRig(false);
    EXPECT_NEAR(Heading(), start + 30, 0.01) << "the way back from the menu";

    // With a swipe time of 1 s the second swipe, 0.2 s after the first, is lost. The third comes
    // after more than a second and turns again.
    preferences.swipeTime.SetForThisRun(1);
    Swipe({-1, 0});
    Swipe({-1, 0}, 1);
    EXPECT_NEAR(Heading(), start, 0.01) << "one turn at a time";
    Swipe({-1, 0}, 1.1);
    EXPECT_NEAR(Heading(), start - 30, 0.01);
}

TEST_F(ViewAids, AnOpenHandSweepsTheViewAlong) {
    Hand(Side::Left);
    EnterVR();
    // 40 degrees in 0.8 s are 50 a second, which is too slow. The next two swings are fast enough
    // at 133 a second, but one goes the wrong way and the other has the palm turned.
    Swing(0, 40, 0.8);
    Swing(40, 0, 0.3);
    Swing(0, 40, 0.3, 0);
    EXPECT_EQ(Heading(), 0) << "too slow, outwards, lying flat";
    Swing(0, 80, 0.4);
    EXPECT_NEAR(Heading(), -30, 0.01) << "once, however far it goes";
    // Swinging back adds no turn, but it lets the next sweep count as a new one.
    Swing(80, 0, 0.2);
    Swing(0, 45, 0.2);
    EXPECT_NEAR(Heading(), -60, 0.01);
}

TEST_F(ViewAids, WhoLiesDownGetsTheHorizonBeforeTheEyes) {
    EnterVR();
    Swipe({1, 0});
    script->next.head->rotation = Euler(-70, 50, 0);
    PutOn();
    EXPECT_FALSE(World::Get().Find("RecenterScreen")) << "nobody has asked for it";

    for (auto* each : {&preferences.allowTilt, &preferences.useTilt}) each->SetForThisRun(true);
    PutOn();
    device.Run(3);
    // Putting the headset on again restarts the count of 5 s: 3 s later 2 remain, although 6 have
    // passed since the first time.
    PutOn();
    device.Run(3);
    auto* text = World::Get().Find("RecenterScreen")->FindBelow("Text")->Get<Label>();
    EXPECT_TRUE(text->Text().starts_with("In 2 s")) << text->Text();
    device.Run(2.1);
    EXPECT_FALSE(World::Get().Find("RecenterScreen"));
    Swipe({1, 0});
    EXPECT_LT(glm::distance(rig.head->Forward(), PanTiltPoint(-30, 0, 1)), 1e-4f) << "level, and sticks do not turn";

    Rectangle& panel = PanelCanvas::Create("Panel", 0);
    device.Step();
    EXPECT_GT(glm::dot(panel.GetObject().Forward(), rig.head->Forward()), 0.999f) << "panels come there too";

    NodeState::Reset();
    ReorientRig(false);
    EXPECT_NEAR(rig.head->Forward().y, 0, 1e-4f) << "also in the next tour";

    // An upright head takes the tilt away once the countdown has run out, hence the 5.1 s.
    script->next.head = Pose{};
    PutOn();
    device.Run(5.1);
    Swipe({1, 0});
    EXPECT_NEAR(Heading(), 30, 0.01) << "upright again, and free to turn";
}

} // namespace
} // namespace lumora
