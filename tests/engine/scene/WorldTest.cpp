/*
 * Checks in which order a frame runs its stages, how the end of the program is told and how input
 * is spread over frames. The component Steps and the callbacks of the tests append a word each to
 * the shared string told, which is then compared as a whole, so a wrong order shows as well as a
 * missing or doubled call. Because told outlives the worlds, a test has to clear it before it
 * counts.
 */
#include "engine/base/Workers.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

std::string told;

struct Steps : Component {
    void Start() override { told += "start "; }
    void FixedUpdate() override { told += "fixed "; }
    void Update() override { told += "update "; }
    void LateUpdate() override { told += "late "; }
    void OnPause(bool on) override { told += on ? "paused " : "resumed "; }
    void OnFocus(bool on) override { told += on ? "focus " : "blur "; }
    void OnQuit() override { told += "quit "; }
    void OnDestroy() override { told += "end "; }
};

TEST(Frames, StagesInTheirOrder) {
    told.clear();
    {
        // The inner block ends the world before the last check, which needs what is told during
        // its destruction.
        TestWorld world;
        auto& steps = Object::Create("a").Add<Steps>();
        steps.StartRoutine([]() -> Routine {
            co_await NextFrame();
            told += "routine ";
        });
        PostToMain([] {
            told += "posted ";
            // Posted while posted work is being run, this has to wait for the next frame, where
            // "again" comes first.
            PostToMain([] { told += "again "; });
        });
        // The order -1 puts this ahead of the components' Update, while the callback without a
        // number comes after it.
        auto before = World::Get().At(
            Stage::Update, [] { told += "before "; }, -1);
        auto after = World::Get().At(Stage::Update, [] { told += "after "; });
        auto pointers = World::Get().At(Stage::Pointers, [] { told += "pointers "; });
        auto layout = World::Get().At(Stage::Layout, [] { told += "layout "; });
        // This time holds two fixed steps, and the millisecond of the next frame isn't enough for
        // a third.
        world.Step(0.045);
        EXPECT_EQ(std::exchange(told, {}),
                  "posted pointers start fixed fixed before update after routine late layout ");
        before.End();
        layout.End();
        world.Step(0.001);
        EXPECT_EQ(std::exchange(told, {}), "again pointers update after late ");

        World::Get().Pause(true);
        // Repeating a state tells nothing, so "paused" appears once below.
        World::Get().Pause(true);
        World::Get().Pause(false);
        world.input.Next().focused = false;
        world.Step(0);
        EXPECT_EQ(std::exchange(told, {}), "paused resumed blur pointers update after late ");
    }
    EXPECT_EQ(told, "quit end ");
}

TEST(Frames, TheProgramsEndIsToldOnceAndWhileAllIsStillThere) {
    for (bool withinFrame : {false, true}) {
        TestWorld world;
        Object::Create("a").Add<Steps>();
        world.Step(0);
        // Drops the words of the first frame and, in the second round, those from the end of the
        // previous world.
        told.clear();
        auto quit = World::Get().At(Stage::Update, [&] {
            if (withinFrame) World::Get().Quit();
        });
        world.Step(0);
        if (!withinFrame) World::Get().Quit();
        // Whether the first call came within the frame or after it, this one must add nothing, and
        // "end" must not have been told yet.
        World::Get().Quit();
        EXPECT_EQ(told, "update late quit ") << withinFrame;
    }
}

TEST(Frames, WhatWasDestroyedAfterTheLastFrameEndsToo) {
    told.clear();
    {
        TestWorld world;
        Object& object = Object::Create("a");
        object.Add<Steps>();
        // No frame has run, so the component was never started and hears neither "start" nor
        // "quit".
        object.Destroy();
    }
    EXPECT_EQ(told, "end ");
}

TEST(Frames, Input) {
    TestWorld world;
    ScriptedInput& input = world.input;
    input.Press(Key::A);
    input.Press(Key::B);
    input.Release(Key::B); // a quick tap gives a press and a release
    input.MoveMouse({5, 5});
    // The first move only gives the place to count from, so the difference is 8 - 5 = 3.
    input.MoveMouse({8, 5});
    input.TouchDown(1, {10, 10});
    // Began and ended before one frame, the touch still shows Began in the first frame, Ended in
    // the second and is gone in the third.
    input.TouchUp(1);
    world.Step();
    EXPECT_TRUE(Input::Down(Key::A) && Input::Held(Key::A) && !Input::Up(Key::A));
    EXPECT_TRUE(Input::Down(Key::B) && Input::Held(Key::B) && Input::Up(Key::B));
    EXPECT_EQ(Input::State().mouseDelta, glm::vec2(3, 0));
    EXPECT_EQ(Input::State().touches.at(0).phase, Touch::Phase::Began);
    world.Step();
    EXPECT_TRUE(!Input::Down(Key::A) && Input::Held(Key::A) && !Input::Held(Key::B) && !Input::Up(Key::B));
    EXPECT_EQ(Input::State().mouseDelta, glm::vec2(0, 0));
    EXPECT_EQ(Input::State().touches.at(0).phase, Touch::Phase::Ended);
    world.Step();
    EXPECT_TRUE(Input::State().touches.empty());
}

} // namespace
