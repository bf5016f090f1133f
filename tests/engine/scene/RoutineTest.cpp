/*
 * Runs coroutines on a component and checks when they go on, how they end and that whatever they
 * hold is destroyed with them. StartRoutine runs the body at once up to its first real wait; after
 * that world.Step resumes it, and an awaited routine hands control back to the outer one when it
 * is done. The bodies and the destructor of Held write into the shared text told, so one string
 * shows the order of both the work and the clean-up. Hiding or destroying the host's object stops
 * its routines.
 */
#include "engine/base/Workers.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

std::string told;

/// Writes down when it is destroyed. Everything that a routine holds must be destroyed with it, however it ends.
struct Held {
    std::string name;
    explicit Held(std::string name) : name(std::move(name)) {}
    Held(const Held&) = delete;
    ~Held() { told += "~" + name + " "; }
};

Routine Inner(int frames) {
    Held held("inner");
    for (int i = 0; i < frames; i++) co_await NextFrame();
    told += "done ";
}

Routine Outer(int frames) {
    Held held("outer");
    co_await Inner(frames);
    told += "after ";
    co_await NextFrame();
    told += "end ";
}

Routine Fails(int frames) {
    Held held("fails");
    for (int i = 0; i < frames; i++) co_await NextFrame();
    throw std::runtime_error("boom");
}

struct Host : Component {
    // Work reads this through the component after each wait, so going on after the component is
    // gone would read freed memory.
    std::string text = "a text that needs the heap";
    Routine Work() {
        Held held("work");
        while (true) {
            co_await NextFrame();
            told += text.substr(0, 1);
        }
    }
};

class Routines : public testing::Test {
protected:
    Routines() { told.clear(); }
    static std::string Told() { return std::exchange(told, {}); }
    TestWorld world;
    Object& object = Object::Create("host");
    Host& host = object.Add<Host>();
};

TEST_F(Routines, OneWaitsForAnother) {
    RoutineHandle quick = host.StartRoutine(Inner(0));
    EXPECT_FALSE(quick.Running());
    EXPECT_EQ(Told(), "done ~inner ");

    RoutineHandle slow = host.StartRoutine(Outer(1));
    EXPECT_EQ(Told(), "");
    world.Step();
    EXPECT_EQ(Told(), "done ~inner after "); // the outer routine continues in the same step
    EXPECT_TRUE(slow.Running());
    world.Step();
    EXPECT_EQ(Told(), "end ~outer ");
    EXPECT_FALSE(slow.Running());
}

TEST_F(Routines, MillionsOfShortOnesDoNotGrowTheStack) {
    int count = 0;
    auto one = [&]() -> Routine {
        count++;
        co_return;
    };
    host.StartRoutine([&]() -> Routine {
        // None of these waits. If each end resumed the loop by a nested call, 300000 of them would
        // pile up on the stack.
        for (int i = 0; i < 300000; i++) co_await one();
    });
    EXPECT_EQ(count, 300000);
}

TEST_F(Routines, Waits) {
    // Counts the steps until the wait is over; 0 means that it was over inside StartRoutine.
    auto frames = [&](std::function<Wait()> wait, double step = 1.0 / 60) {
        long start = Time::Frame();
        RoutineHandle handle = host.StartRoutine([wait]() -> Routine { co_await wait(); });
        while (handle.Running()) world.Step(step);
        return Time::Frame() - start;
    };
    EXPECT_EQ(frames([] { return NextFrame(); }), 1);
    EXPECT_EQ(frames([] { return Frames(3); }), 3);
    EXPECT_EQ(frames([] { return Frames(0); }), 0);
    EXPECT_EQ(frames([] { return Seconds(1); }), 60);
    EXPECT_EQ(frames([] { return Seconds(0); }), 1);
    EXPECT_EQ(frames([] { return RealSeconds(1); }, 0.1), 10);
    EXPECT_EQ(frames([] { return Until([] { return true; }); }), 0);
    // The condition never holds, so the limit ends the wait: 0.5 seconds at 1/60 are 30 frames.
    EXPECT_EQ(frames([] { return Until([] { return false; }, 0.5); }), 30);
    long third = Time::Frame() + 3;
    EXPECT_EQ(frames([third] { return Until([third] { return Time::Frame() >= third; }); }), 3);

    Time::scale = 0;
    EXPECT_EQ(frames([] { return RealSeconds(0.5); }), 30);
    Time::scale = 0.5;
    // At half speed, 0.5 seconds of game time take a whole second of steps, 60 frames. RealSeconds
    // above ignores even a stopped clock.
    EXPECT_EQ(frames([] { return Seconds(0.5); }), 60);
}

TEST_F(Routines, AnswersFromWorkers) {
    int answer = 0;
    host.StartRoutine([&]() -> Routine {
        auto result = co_await Workers::Run([](std::stop_token) { return 42; });
        answer = *result;
        // The throw on the worker does not reach the routine as an exception; it arrives in error.
        auto failed = co_await Workers::Run([](std::stop_token) -> int { throw std::runtime_error("broken"); });
        // Written last, because the loop below takes a filled told as the sign that the routine is
        // done.
        told = failed.error.detail;
    });
    EXPECT_TRUE(world.StepUntil([&] { return !told.empty(); }));
    EXPECT_EQ(answer, 42);
    EXPECT_EQ(told, "broken");
}

TEST_F(Routines, TheEndOfTheFrameComesInTheSameFrame) {
    std::string stages;
    auto drawn = World::Get().At(Stage::Render, [&] { stages += "drawn "; });
    host.StartRoutine([&]() -> Routine {
        while (true) {
            co_await NextFrame();
            stages += "step ";
            co_await EndOfFrame();
            stages += "end ";
        }
    });
    world.Run(2.0 / 60);
    EXPECT_EQ(stages, "step drawn end step drawn end ");
}

/// Whatever stops a routine, everything that it holds is destroyed from the inside out, and none of it continues.
TEST_F(Routines, Stopping) {
    std::pair<const char*, std::function<void(RoutineHandle&)>> ways[] = {
        {"handle", [](RoutineHandle& handle) { handle.Stop(); }},
        {"all", [this](RoutineHandle&) { host.StopRoutines(); }},
        {"hidden",
         [this](RoutineHandle&) {
             object.SetActive(false);
             object.SetActive(true);
         }},
        {"destroyed", [this](RoutineHandle&) { object.Destroy(); }},
    };
    for (auto& [name, stop] : ways) {
        SCOPED_TRACE(name);
        RoutineHandle handle = host.StartRoutine(Outer(5));
        // After one of its five frames Inner still waits, and Outer waits for it, so both are
        // suspended when they are stopped.
        world.Step();
        stop(handle);
        EXPECT_FALSE(handle.Running());
        EXPECT_EQ(Told(), "~inner ~outer ");
    }
    host.StartRoutine(Inner(0));
    EXPECT_TRUE(world.Logged("is hidden: its routine does not start"));
    EXPECT_EQ(Told(), "");
}

TEST_F(Routines, StoppedFromInsideItsOwnCall) {
    for (bool inFirstStep : {true, false})
        for (bool inInner : {true, false}) {
            SCOPED_TRACE(fmt::format("first step {} inner {}", inFirstStep, inInner));
            auto stop = [=, this]() -> Routine {
                Held held("stop");
                if (!inFirstStep) co_await NextFrame();
                // A body cannot be destroyed while it is running, so it still tells its rest. It
                // ends at the next co_await, even at one that would not have to wait.
                host.StopRoutines();
                told += "rest ";
                co_await Until([] { return true; });
                told += "NEVER ";
            };
            auto outer = [=]() -> Routine {
                Held held("outer");
                co_await stop();
                told += "NEVER ";
            };
            RoutineHandle handle = inInner ? host.StartRoutine(outer) : host.StartRoutine(stop);
            world.Step();
            EXPECT_FALSE(handle.Running());
            EXPECT_EQ(Told(), inInner ? "rest ~stop ~outer " : "rest ~stop ");
        }
    // A routine that is stopped by its own condition.
    RoutineHandle handle;
    handle = host.StartRoutine([&]() -> Routine {
        Held held("waits");
        // The condition is first asked inside StartRoutine, when handle is still empty. In the
        // step handle is set, and Stop ends the routine from within its own condition.
        co_await Until([&] {
            handle.Stop();
            return false;
        });
    });
    world.Step();
    EXPECT_EQ(Told(), "~waits ");
}

TEST_F(Routines, Errors) {
    host.StartRoutine([]() -> Routine {
        try {
            // The error crosses the co_await like a plain throw. Held is destroyed before the
            // handler runs, hence ~fails before boom.
            co_await Fails(1);
        } catch (const std::exception& error) {
            told += error.what();
        }
        co_await NextFrame();
        told += " on ";
        // Nobody catches this one, so it ends the whole routine and is logged under the host.
        co_await Fails(0);
        told += "NEVER";
    });
    world.Run(0.1);
    EXPECT_EQ(Told(), "~fails boom on ~fails ");
    EXPECT_TRUE(world.Logged("[Host.StartRoutine] boom"));
}

TEST_F(Routines, ARoutineNeverTouchesADestroyedComponent) {
    Object& other = Object::Create("other");
    Host& worker = other.Add<Host>();
    host.StartRoutine([&]() -> Routine {
        Held held("outer");
        try {
            co_await worker.Work();
        } catch (const std::exception& error) {
            told += error.what();
        }
    });
    // Belongs to host but works on worker, like the routine above, so the end of worker has to
    // reach both.
    RoutineHandle direct = host.StartRoutine(worker.Work());
    world.Step();
    EXPECT_EQ(Told(), "aa");
    other.Destroy();
    world.Step();
    world.Step();
    EXPECT_FALSE(direct.Running());
    // The routine that waited gets the end of the other as an exception and can handle it; the
    // direct one just ends.
    EXPECT_TRUE(told.ends_with("~work ~work the component that it waited for was destroyed~outer ")) << told;
}

TEST_F(Routines, After) {
    host.After(1, [] { told += "rang "; });
    host.After(1, [] { told += "NEVER "; }).Stop();
    world.Run(0.9);
    EXPECT_EQ(Told(), "");
    world.Run(0.1);
    EXPECT_EQ(Told(), "rang ");
}

} // namespace
