/*
 * Drives a Headset through a scripted device whose next state the tests set by hand. Start opens
 * the device, each world step carries that state into Headset::State(), and the subscribed events
 * report the differences. The cases cover a headset that is absent or fails, the order of events
 * as things come and go, and the second reading of the poses within a frame.
 */
#include "support/ScriptedHeadset.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

TEST(HeadsetTest, AbsentOrBrokenItAnswersWithNone) {
    auto broken = std::make_shared<ScriptedHeadset>();
    broken->broken = true;
    // The broken device offers a head pose, so an empty State().head below shows that nothing was
    // taken from it.
    broken->next.head = Pose{};
    for (auto device : {std::shared_ptr<ScriptedHeadset>(), broken}) {
        TestWorld world;
        Headset headset(device);
        headset.Start();
        world.Step();
        EXPECT_FALSE(headset.Starting());
        EXPECT_FALSE(headset.Running());
        headset.Recentre();
        EXPECT_FALSE(headset.State().head);
        EXPECT_FLOAT_EQ(headset.Eye(Side::Right).position.x - headset.Eye(Side::Left).position.x, 0.063f);
        headset.Stop();
    }
}

TEST(HeadsetTest, SaysWhatComesAndGoes) {
    TestWorld world;
    auto device = std::make_shared<ScriptedHeadset>();
    Headset headset(device);
    std::vector<std::string> heard;
    auto worn = headset.onWorn.Add([&](bool on) { heard.push_back(on ? "worn" : "removed"); });
    auto controller = headset.onController.Add(
        [&](Side side, bool there) { heard.push_back(fmt::format("controller {} {}", int(side), there)); });
    auto hand = headset.onHand.Add(
        [&](Side side, bool there) { heard.push_back(fmt::format("hand {} {}", int(side), there)); });
    headset.Start();
    device->next.worn = true;
    device->next.controllers.right = ControllerState{};
    world.Step();
    world.Step();
    // Two steps with the same input yield one report each, because events mark changes and not
    // states. The exchange empties the list for the next check.
    EXPECT_EQ(std::exchange(heard, {}), (std::vector<std::string>{"worn", "controller 1 true"}));
    EXPECT_FALSE(headset.State().controllers.right->trigger) << "it has none, or does not answer";
    device->next.controllers.right.reset();
    device->next.hands.left = HandState{};
    world.Step();
    EXPECT_EQ(std::exchange(heard, {}), (std::vector<std::string>{"hand 0 true", "controller 1 false"}));
    headset.Stop();
    // Stop reports whatever was still there as gone, so listeners need no case of their own for
    // it.
    EXPECT_EQ(heard, (std::vector<std::string>{"removed", "hand 0 false"}));
}

TEST(HeadsetTest, PosesAreReadAgainBeforeDrawing) {
    TestWorld world;
    auto device = std::make_shared<ScriptedHeadset>();
    Headset headset(device);
    device->next.head = Pose{{1, 1.7f, 2}, Euler(10, 90, 0)};
    device->next.controllers.left = ControllerState{{.trigger = false}};
    headset.Start();
    world.Step();
    headset.Recentre();
    auto moving = World::Get().At(Stage::Update, [&] {
        device->next.head->position.x = 0.5f;
        device->next.controllers.left->trigger = true;
    });
    std::vector<float> places;
    auto poses = headset.onPoses.Add([&] { places.push_back(headset.State().head->position.x); });
    world.Step();
    // One step tells onPoses twice: first with x at 0, before Update moves the head, then with
    // 0.5.
    EXPECT_EQ(places, (std::vector<float>{0, 0.5f}));
    EXPECT_FALSE(*headset.State().controllers.left->trigger) << "buttons change between frames only";
    EXPECT_FLOAT_EQ(headset.State().head->position.y, 1.7f);
    EXPECT_NEAR(EulerAngles(headset.State().head->rotation).x, 10, 1e-3);
    // A yaw just below 360 is as good as 0, hence the wrapping.
    EXPECT_NEAR(WrapSigned(EulerAngles(headset.State().head->rotation).y), 0, 1e-3);
}

} // namespace
} // namespace lumora
