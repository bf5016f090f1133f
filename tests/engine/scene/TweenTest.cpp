/*
 * Runs tweens on an object in a test world and checks the values their setters receive, when their
 * end is told and how long the engine may rest meanwhile. Start in the fixture sets off a linear
 * tween that writes to value and, unless a test brings its own callback, counts its end in done.
 * The tests then move the world's clock and read both. The easing curves are checked apart from
 * this, without a world.
 */
#include "engine/scene/Tween.h"
#include "engine/scene/Pace.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

class Tweens : public testing::Test {
protected:
    /// Moves `value` from 0 to 1 in a second.
    void Start(TweenOptions options = {}) {
        if (!options.done) options.done = [this] { done++; };
        options.ease = Ease::Linear;
        Tween::Float(object, "alpha", 0, 1, std::move(options), [this](float now) { value = now; });
    }
    TestWorld world;
    Object& object = Object::Create("a");
    // A tween from 0 to 1 never gives -1, so this shows that no setter has been called yet.
    float value = -1;
    int done = 0;
};

TEST_F(Tweens, RunInGameTimeAlsoWhileHidden) {
    Start({.seconds = 1});
    EXPECT_EQ(value, 0);
    object.SetActive(false);
    world.Run(0.5);
    EXPECT_NEAR(value, 0.5f, 1e-4);
    Time::scale = 0;
    world.Run(5);
    EXPECT_NEAR(value, 0.5f, 1e-4);
    Time::scale = 1;
    world.Run(0.5);
    EXPECT_EQ(value, 1);
    EXPECT_EQ(done, 1);
    EXPECT_FALSE(Tween::Running(object, "alpha"));
}

TEST_F(Tweens, WithoutTimeTheyAreOverAtOnce) {
    Start();
    EXPECT_EQ(value, 1);
    EXPECT_EQ(done, 1);
    Start({.cycles = 0, .backAndForth = true});
    EXPECT_EQ(done, 2);
    value = -1;
    // A delay alone keeps even a tween without length from touching the value until it is over.
    Start({.delay = 0.1f});
    EXPECT_EQ(value, -1);
    world.Run(0.1);
    EXPECT_EQ(value, 1);
}

TEST_F(Tweens, ReplacedStoppedOrOrphanedOnesReportNothing) {
    Start({.seconds = 1});
    world.Run(0.5);
    Start({.seconds = 1});
    EXPECT_EQ(value, 0);
    world.Run(0.5);
    Tween::Stop(object, "volume");
    EXPECT_TRUE(Tween::Running(object, "alpha"));
    Tween::StopAll(object);
    float left = value;
    world.Run(2);
    EXPECT_EQ(value, left);

    Start({.seconds = 1});
    object.Destroy();
    world.Run(2);
    EXPECT_EQ(value, 0);
    // Three tweens were cut short above, by a new Start, by StopAll and by Destroy, and none may
    // count as done.
    EXPECT_EQ(done, 0);
}

TEST_F(Tweens, MayBeChangedWhileTheyRun) {
    // The end of a tween may start the next one of the same property, and a setter may stop its own tween.
    Start({.seconds = 0.1f, .done = [this] { Start({.seconds = 0.1f}); }});
    int calls = 0;
    Tween::Float(object, "x", 0, 1, {.seconds = 1, .done = [this] { done += 10; }}, [&](float) {
        if (++calls == 3) Tween::Stop(object, "x");
    });
    world.Run(1);
    // The first callback replaces the count, the tween it starts counts once, and the stopped one
    // would have added 10.
    EXPECT_EQ(done, 1);
    EXPECT_EQ(value, 1);
    EXPECT_EQ(calls, 3);
}

TEST_F(Tweens, Cycles) {
    Start({.seconds = 1, .cycles = 2, .backAndForth = true});
    // One second forth and a quarter of a second back give 1 - 0.25 = 0.75.
    world.Run(1.25);
    EXPECT_NEAR(value, 0.75f, 1e-4);
    world.Run(0.75);
    EXPECT_EQ(value, 0);
    EXPECT_EQ(done, 1);
    Start({.seconds = 1, .cycles = 0});
    world.Run(100.25);
    EXPECT_NEAR(value, 0.25f, 1e-3);
}

TEST_F(Tweens, NeedNoFramesWhileNobodySeesThem) {
    // Drops the answer of the first Rest, so that the second speaks of the one frame between them.
    auto restAfterFrame = [this] {
        Pace::Rest();
        world.Step();
        return Pace::Rest();
    };
    Start({.seconds = 1, .delay = 0.5f});
    world.Run(0.45);
    EXPECT_LT(restAfterFrame(), 0.05) << "it begins in time";
    world.Run(0.05);
    EXPECT_EQ(restAfterFrame(), 0) << "the first frames show whether it is seen";
    world.Run(0.5);
    EXPECT_GT(restAfterFrame(), 0.05);
    world.Run(0.4);
    EXPECT_LT(restAfterFrame(), 0.05) << "it ends in time";

    Tween::Float(object, "volume", 0, 1, {.seconds = 2}, [](float) {});
    world.Run(1);
    EXPECT_EQ(restAfterFrame(), 0) << "it is heard";
}

TEST(Eases, BeginAndEndWhereTheyShould) {
    for (int i = 0; i <= static_cast<int>(Ease::QuintInOut); i++) {
        SCOPED_TRACE(i);
        auto ease = static_cast<Ease>(i);
        EXPECT_EQ(ApplyEase(ease, 0), 0);
        EXPECT_EQ(ApplyEase(ease, 1), 1);
        // Kind 4 leaves the remainder 1 and must lie below one half here, kind 5 leaves 2 and must
        // not, and kinds 0 and 3 must meet it.
        float middle = ApplyEase(ease, 0.5f);
        // The kinds come in groups of three: in, out, and both.
        if (i == 0 || i % 3 == 0)
            EXPECT_NEAR(middle, 0.5f, 1e-6);
        else
            EXPECT_EQ(middle < 0.5f, i % 3 == 1);
    }
}

} // namespace
