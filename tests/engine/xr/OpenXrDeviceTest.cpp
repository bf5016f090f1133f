/*
 * Runs Headset and OpenXrDevice against a test runtime whose surroundings, the room, the tests
 * change at will. A test sets up the room, starts the headset, steps the world and then compares
 * the headset's state, or what the runtime was given to draw, with the room. Room coordinates look
 * along -z and the engine's along +z, so expected positions have z turned round. After each test
 * the fixture checks that the runtime refused no call and that its instance is gone.
 */
#include "engine/xr/OpenXrDevice.h"

#include "engine/graphics/Renderer.h"
#include "engine/xr/openxr/OpenXrRuntime.h"
#include "support/TestDisplay.h"
#include "support/TestHeadset.h"
#include "support/TestWorld.h"

namespace lumora {

namespace {

// Allows a distance just under 0.002, since poses pass through several rotations, and puts the
// found position into the failure message.
testing::AssertionResult Near(glm::vec3 found, glm::vec3 wanted) {
    if (glm::distance(found, wanted) < 0.002f) return testing::AssertionSuccess();
    return testing::AssertionFailure() << fmt::format("it is {} {} {}", found.x, found.y, found.z);
}
glm::vec3 Ahead(const Pose& pose) { return pose.rotation * glm::vec3(0, 0, 1); }

// The order of the members matters: the headset looks for its device while being constructed,
// after the test device, display, world and renderer are there, and state refers into the headset.
// That reference stays good through stops and new starts, so tests read it after each step without
// asking again.
class OpenXR : public testing::Test {
protected:
    // Stopping comes first, as the instance may only be gone after it. This also runs when an
    // ASSERT has left a test early, and a test that provokes a refusal on purpose has to clear it
    // before its end.
    ~OpenXR() override {
        headset.Stop();
        EXPECT_EQ(room.refusal.View(), "");
        EXPECT_FALSE(room.instanceAlive);
    }
    // Starting takes several steps, so this steps until it is decided, one way or the other, and
    // then runs on a little for the session to settle. Failure to run is only returned, which lets
    // tests expect it.
    bool Start() {
        headset.Start();
        EXPECT_TRUE(world.StepUntil([this] { return !headset.Starting(); }));
        world.Run(0.1);
        return headset.Running();
    }

    TestHeadset device;
    HeadsetRoom& room = device.room;
    TestDisplay display;
    TestWorld world;
    Renderer renderer;
    Headset headset{OpenXrDevice::Find("Test")};
    const HeadsetState& state = headset.State();
};

TEST_F(OpenXR, EachEyeDrawsWhatItSeesFromWhereTheHeadWasLast) {
    auto& square = Object::Create("Square").Add<MeshRenderer>();
    square.mesh = Mesh::Quad();
    square.material = std::make_shared<Material>("colour");
    square.material->Set("_Colour", Colour(0.5f, 0.25f, 1, 1));
    square.GetObject().SetPosition({0.1f, 1.8f, 0.5f});
    square.GetObject().SetLocalScale(0.02f);
    PerSide<Camera*> eyes{&Object::Create("Left").Add<Camera>(), &Object::Create("Right").Add<Camera>()};
    headset.onPictures.Add(square, [&](const EyePictures& pictures) {
        for (Side side : bothSides) {
            eyes[side]->SetEnabled(pictures.has_value());
            // Without pictures the cameras are switched off and there is no target to take.
            if (!pictures) continue;
            eyes[side]->target = (*pictures)[side].target;
            eyes[side]->SetWindow((*pictures)[side].window);
            // The eye's offset is added unturned, which is right only because the head looks
            // straight ahead throughout this test.
            eyes[side]->GetObject().SetPosition(state.head->position + headset.Eye(side).position);
        }
    });
    ASSERT_TRUE(Start() && room.focused);
    EXPECT_EQ(headset.Name(), "Test headset");
    room.picturesWanted = true;
    world.Step();
    for (int eye : {0, 1}) {
        // PixelOf takes the slope of the line from the eye to the square. The left eye is at x
        // -0.032, so (0.1 + 0.032) / 0.5 = 0.264 to the side; the right one gets 0.068 / 0.5 =
        // 0.136. Both look 0.2 / 0.5 = 0.4 up.
        glm::ivec2 pixel = device.PixelOf(eye, glm::vec2(0.1f - (eye ? 0.032f : -0.032f), 0.2f) / 0.5f);
        EXPECT_TRUE(Shows(device.Picture(eye), pixel, {128, 64, 255}, 1));
        // The square is small enough to miss this pixel in the other eye's picture, so swapped or
        // equal pictures would fail here.
        EXPECT_TRUE(Shows(device.Picture(1 - eye), pixel, {0, 0, 0}));
        EXPECT_LT(glm::distance(glm::vec2(eyes[Side(eye)]->WorldToScreen({0.1f, 1.8f, 0.5f})), glm::vec2(pixel)), 1.5f);
    }

    // The head moves after Update, so the step passes only if the pose is read again before
    // drawing and the cameras follow it.
    Subscription nod = World::Get().At(Stage::LateUpdate, [this] { room.head.position.y = 1.25f; });
    world.Step();
    EXPECT_TRUE(Near(room.drawnFor.position, {-0.032f, 1.25f, 0}));
    EXPECT_TRUE(Near(eyes.left->GetObject().Position(), {-0.032f, 1.25f, 0}));

    room.knowsPlace = false;
    world.Run(0.1);
    EXPECT_TRUE(Near(room.drawnFor.position, {-0.032f, 1.25f, 0})) << "in the dark it stays where it was";
    EXPECT_EQ(room.emptyFrames, 0);
    headset.Stop();
    EXPECT_TRUE(room.endedInOrder);
}

TEST_F(OpenXR, TheRoomIsCentredOnTheViewerAtTheStartAndWhenAsked) {
    room.head = {{2, 1.2f, 3}, HeadsetRoom::Turned(70)};
    ASSERT_TRUE(Start());
    // Centring clears the sideways place and the turn but keeps the height, here 1.2.
    auto centred = [this] { return Near(state.head->position, {0, 1.2f, 0}) && Near(Ahead(*state.head), {0, 0, 1}); };
    EXPECT_TRUE(centred());

    // The step is relative to the head: 0.5 to the right and 1 forward, which is -z in the room
    // and +z in the engine. Turned by 90 and raised by 30 degrees, it looks along (cos 30, sin 30,
    // 0) = (0.866, 0.5, 0).
    room.head = room.head * HeadsetRoom::Place{{0.5f, 0, -1}, HeadsetRoom::Turned(90, 30)};
    world.Step();
    EXPECT_TRUE(Near(state.head->position, {0.5f, 1.2f, 1}));
    EXPECT_TRUE(Near(Ahead(*state.head), {0.866f, 0.5f, 0}));

    int told = 0;
    // Adds one only if the state is already centred when the event comes. The two wanted are one
    // for Recentre and one for the runtime's own recentring; running on afterwards shows that no
    // third follows.
    Subscription counting = headset.onCentred.Add([&] { told += centred(); });
    room.head.turn = HeadsetRoom::Turned(-130);
    headset.Recentre();
    EXPECT_TRUE(centred());
    room.head = {{-1, 1.2f, 0}, HeadsetRoom::Turned(10)};
    room.recentrings++;
    world.Step();
    EXPECT_TRUE(centred());
    world.Run(0.1);
    EXPECT_EQ(told, 2);
}

TEST_F(OpenXR, EveryKindOfControllerIsRead) {
    struct Control {
        const char* path;
        // Points to the member of ControllerControls that the input at this path has to set.
        std::optional<bool> ControllerControls::*becomes;
    };
    using C = ControllerControls;
    struct Kind {
        const char* profile;
        Side side;
        const char* stick;
        std::vector<Control> controls;
    };
    const Kind kinds[] = {
        {"khr/simple_controller", Side::Right, nullptr, {{"select/click", &C::trigger}, {"menu/click", &C::menu}}},
        {"oculus/touch_controller",
         Side::Right,
         "thumbstick",
         {{"trigger/value", &C::trigger},
          {"squeeze/value", &C::squeeze},
          {"a/click", &C::primary},
          {"b/click", &C::secondary}}},
        {"oculus/touch_controller",
         Side::Left,
         "thumbstick",
         {{"x/click", &C::primary}, {"y/click", &C::secondary}, {"menu/click", &C::menu}}},
        {"oculus/go_controller",
         Side::Left,
         "trackpad",
         {{"trigger/click", &C::trigger}, {"back/click", &C::secondary}}},
        {"htc/vive_controller",
         Side::Right,
         "trackpad",
         {{"squeeze/click", &C::squeeze}, {"trackpad/click", &C::stickPressed}}},
        {"htc/vive_cosmos_controller",
         Side::Left,
         "thumbstick",
         {{"trigger/value", &C::trigger}, {"x/click", &C::primary}}},
    };
    ASSERT_TRUE(Start());
    for (auto& [profile, side, stick, controls] : kinds) {
        SCOPED_TRACE(profile);
        EXPECT_FALSE(state.controllers.left || state.controllers.right);
        auto& held =
            room.controllers[size_t(side)] = {.profile = profile, .aim = {{0.2f, 1, -0.4f}, HeadsetRoom::Turned(90)}};
        world.Run(0.05);
        auto& read = state.controllers[side];
        ASSERT_TRUE(read && read->aim && read->grip);
        EXPECT_TRUE(read->name.ends_with(profile));
        EXPECT_TRUE(Near(read->aim->position, {0.2f, 1, 0.4f}) && Near(Ahead(*read->aim), {1, 0, 0}));
        for (auto [path, becomes] : controls) {
            // An empty optional does not equal false, so this also demands that the control is
            // known before it is pressed. Earlier controls stay pressed, so one that answered to a
            // neighbour's path would already be true here.
            EXPECT_EQ(*read.*becomes, false) << path;
            held[path].x = 1;
            world.Step();
            EXPECT_EQ(*read.*becomes, true) << path;
        }
        if (stick) held[stick] = {0.25f, -1};
        // Losing sight of the controller takes away its aim, while the stick goes on being read.
        held.tracked = false;
        world.Step();
        EXPECT_EQ(read->stick, stick ? std::optional(glm::vec2(0.25f, -1)) : std::nullopt);
        EXPECT_FALSE(read->aim);
        // Takes the controller away, as the next round begins by expecting none on either side.
        held = {};
        world.Step();
    }
    room.headButton = true;
    world.Step();
    EXPECT_TRUE(state.button);
}

TEST_F(OpenXR, TremblingFingersClickOnce) {
    auto& controller = room.controllers[1] = {.profile = "oculus/touch_controller"};
    auto& hand = room.hands[0] = {.seen = true, .wrist = {{-0.2f, 1.3f, -0.3f}}};
    ASSERT_TRUE(Start());
    // The middle values come twice with different results: a pull of 0.5 does not press, but holds
    // what 0.7 has pressed until 0.3 lets go. Pinching does the same with the gap, where smaller
    // means closed. One limit for both directions would flicker around it.
    for (auto [pull, gap, held] :
         {std::tuple{0.5f, 0.03f, false}, {0.7f, 0.01f, true}, {0.5f, 0.03f, true}, {0.3f, 0.05f, false}}) {
        controller["trigger/value"].x = pull;
        hand.gap = gap;
        world.Step();
        EXPECT_EQ(state.controllers.right->trigger, held);
        EXPECT_EQ(state.hands.left->pinching, held);
    }
    EXPECT_FALSE(state.hands.right);
    EXPECT_TRUE(Near((*state.hands.left)[Joint::Wrist]->position, {-0.2f, 1.3f, 0.3f}));
    EXPECT_GT(Ahead(*state.hands.left->aim).z, 0.9f);
}

TEST_F(OpenXR, ItRestsAndGoesOnAsTheRuntimeWants) {
    // Test also with a runtime that has only the required features.
    for (const char* lacks : {"", "stage XR_EXT_user_presence XR_EXT_hand_tracking XR_FB_display_refresh_rate "
                                  "XR_FB_foveation XR_HTC_vive_cosmos_controller_interaction"}) {
        room.lacks = lacks;
        room.controllers[1] = {.profile = "khr/simple_controller"};
        room.controllers[1]["select/click"].x = 1;
        ASSERT_TRUE(Start());
        EXPECT_TRUE(state.worn && state.focused);
        // A list of missing features makes !*lacks false, so the optional calls must then answer
        // false while the headset runs all the same. The rate of 60 is refused in both rounds.
        EXPECT_EQ(headset.Device()->SetRefreshRate(90), !*lacks);
        EXPECT_FALSE(headset.Device()->SetRefreshRate(60));
        EXPECT_EQ(headset.Device()->UseFoveation(), !*lacks);
        EXPECT_EQ(headset.Device()->TracksHands(), !*lacks);

        room.ownMenuOpen = true;
        world.Step();
        EXPECT_TRUE(state.worn && !state.focused);
        ASSERT_TRUE(state.controllers.right);
        // The button is still held in the room, yet the trigger must be empty and not merely
        // false: without focus there is no input to report.
        EXPECT_FALSE(state.controllers.right->trigger || state.controllers.right->aim);

        room.worn = room.ownMenuOpen = false;
        world.Step();
        EXPECT_FALSE(state.worn);
        room.asleep = true;
        int frames = room.frames;
        world.Run(1);
        // Asleep, the headset counts as running but draws no frames, while the world steps on.
        EXPECT_TRUE(headset.Running() && room.frames == frames);

        room.asleep = false;
        room.worn = true;
        world.Run(0.1);
        EXPECT_TRUE(state.worn && state.focused && state.controllers.right->trigger == true);
        headset.Stop();
    }
    // Asking for 90 has settled on the runtime's nearby 89.9, so rates are not compared exactly.
    EXPECT_TRUE(room.foveated && room.refreshRate == 89.9f);
}

TEST_F(OpenXR, WhatIsMissingOrLostIsOneLineAndCanBeTriedAgain) {
    room.lacks = "XR_MNDX_egl_enable";
    EXPECT_FALSE(Start());
    EXPECT_TRUE(world.Logged("No headset: the runtime lacks XR_MNDX_egl_enable"));
    room.lacks = "";
    room.connected = false;
    EXPECT_FALSE(Start());
    EXPECT_TRUE(world.Logged("No headset: could not find a headset"));
    room.connected = true;

    int losses = 0;
    Subscription counting = headset.onLost.Add([&] { losses++; });
    // Two faults, each striking at three stages of the frame, make the six losses counted below.
    // Every round starts the same headset again, so a loss must leave nothing behind that hinders
    // the next start.
    for (bool* fault : {&room.losing, &room.broken})
        for (Stage when : {Stage::Update, Stage::Render, Stage::Bury}) {
            ASSERT_TRUE(Start());
            Subscription failing = World::Get().At(when, [=] { *fault = true; });
            world.Run(0.1);
            EXPECT_FALSE(headset.Running() || state.head || room.instanceAlive);
            *fault = false;
        }
    EXPECT_EQ(losses, 6);
    EXPECT_TRUE(world.Logged("The headset is gone"));
}

TEST_F(OpenXR, TheTestRuntimeRefusesWhatARealOneWould) {
    OpenXrRuntime runtime("Test");
    // OpenXR demands that the graphics requirements are asked for before a session is created, and
    // this skips that call.
    XrSessionCreateInfo early{XR_TYPE_SESSION_CREATE_INFO, nullptr, 0, runtime.system};
    XrSession session;
    EXPECT_EQ(xrCreateSession(runtime.Instance(), &early, &session), XR_ERROR_GRAPHICS_REQUIREMENTS_CALL_MISSING);
    EXPECT_TRUE(room.refusal.View().starts_with("xrCreateSession"));

    XrActionSetCreateInfo setInfo{XR_TYPE_ACTION_SET_CREATE_INFO, nullptr, "set", "Set"};
    XrActionCreateInfo info{XR_TYPE_ACTION_CREATE_INFO, nullptr, "a", XR_ACTION_TYPE_BOOLEAN_INPUT, 0, nullptr, "A"};
    XrActionSet set;
    XrActionSuggestedBinding binding{};
    ASSERT_EQ(xrCreateActionSet(runtime.Instance(), &setInfo, &set), XR_SUCCESS);
    ASSERT_EQ(xrCreateAction(set, &info, &binding.action), XR_SUCCESS);
    XrInteractionProfileSuggestedBinding suggestion{XR_TYPE_INTERACTION_PROFILE_SUGGESTED_BINDING, nullptr,
                                                    runtime.PathOf("/interaction_profiles/oculus/touch_controller"), 1,
                                                    &binding};
    // The suggestion points at the one binding, so changing its path is enough for each round.
    // This controller has its A button on the right only, and a boolean action cannot be bound to
    // a pose.
    for (std::string path : {"right/input/a/click", "left/input/a/click", "right/input/aim/pose"}) {
        binding.binding = runtime.PathOf("/user/hand/" + path);
        EXPECT_EQ(xrSuggestInteractionProfileBindings(runtime.Instance(), &suggestion),
                  path == "right/input/a/click" ? XR_SUCCESS : XR_ERROR_PATH_UNSUPPORTED);
    }
    // The refusals were wanted here, and the fixture would otherwise fail the test for them.
    room.refusal = "";
}

} // namespace

} // namespace lumora
