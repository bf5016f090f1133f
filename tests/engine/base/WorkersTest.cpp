/*
 * Runs jobs on other threads and steps a TestWorld until their answers are ready, then checks
 * order, cancelling and waiting. Holding a Pending keeps a job wanted, and dropping it calls the
 * job off. The last tests check which thread hears a log line, and how the clock treats a long
 * frame.
 */
#include "engine/base/Workers.h"
#include "engine/base/Log.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

#include <thread>

using namespace lumora;

namespace {

TEST(Threads, LanesKeepTheirOrder) {
    TestWorld world;
    std::mutex mutex;
    std::string order;
    auto lane = Workers::NewLane();
    std::vector<Pending<JobResult<int>>> answers;
    for (int i = 0; i < 8; i++)
        answers.push_back(Workers::Run(
            [&, i](std::stop_token) {
                // Locks only the shared string; the order itself has to come from the lane.
                std::lock_guard lock(mutex);
                order += std::to_string(i);
                return i;
            },
            lane));
    EXPECT_TRUE(world.StepUntil([&] { return std::ranges::all_of(answers, [](auto& a) { return a.Ready(); }); }));
    EXPECT_EQ(order, "01234567");
}

TEST(Threads, WhatNobodyWaitsForIsCalledOff) {
    TestWorld world;
    auto lane = Workers::NewLane();
    std::atomic<bool> running = false, later = false;
    // Occupies the lane until it is told to stop, so the job queued behind it can't begin.
    auto endless = Workers::Run(
        [&](std::stop_token stop) {
            running = true;
            while (!stop.stop_requested()) std::this_thread::yield();
            return 0;
        },
        lane);
    auto waiting = Workers::Run([&](std::stop_token) { return later = true; }, lane);
    while (!running) std::this_thread::yield();
    // Dropped before the endless job, as the lane would otherwise be free to start it.
    waiting = {};
    // Dropping the answer requests the stop that lets the endless job return, so that Drain can
    // finish.
    endless = {};
    Workers::Drain();
    EXPECT_FALSE(later);
    Workers::Shutdown();
    // Running a job after Shutdown must work again.
    auto again = Workers::Run([](std::stop_token) { return 1; });
    EXPECT_TRUE(world.StepUntil([&] { return again.Ready(); }));
}

TEST(Threads, JobsThatWaitHoldUpNoOthers) {
    TestWorld world;
    std::atomic<bool> over = false;
    auto wait = [&](std::stop_token) {
        // Marks the job as waiting. Without it the twelve jobs could fill all the threads, and the
        // thirteenth, which alone ends their wait, would never run.
        Workers::Pause pause;
        while (!over) std::this_thread::yield();
        return true;
    };
    std::vector<Pending<JobResult<bool>>> answers;
    for (int i = 0; i < 12; i++) answers.push_back(Workers::Run(wait));
    answers.push_back(Workers::Run([&](std::stop_token) { return over = true; }));
    EXPECT_TRUE(world.StepUntil([&] { return std::ranges::all_of(answers, [](auto& a) { return a.Ready(); }); }));
}

TEST(Threads, TheLogSpeaksOnTheThreadThatWrote) {
    TestWorld world;
    int all = 0, onMain = 0;
    auto everything = Log::Listen([&](const LogLine& line) {
        all++;
        Log::Info("heard {}", line.text); // other listeners hear this, but not this one
    });
    auto main = Log::ListenOnMain([&](const LogLine&) { onMain++; });
    // Joining ends the thread before the plain counters are read, so they need no lock.
    std::thread([] { Log::Info("from a worker"); }).join();
    // The line written inside the listener doesn't come back to it, or it would call itself
    // without end.
    EXPECT_EQ(all, 1);
    // The world has not been stepped since, so the line from the other thread has not been heard
    // here.
    EXPECT_EQ(onMain, 0);
    EXPECT_TRUE(world.Logged("heard from a worker"));
    Log::Info("from here");
    EXPECT_EQ(all, 2);
    EXPECT_EQ(onMain, 2);
    everything.End();
    Log::Info("later");
    EXPECT_EQ(all, 2);
}

TEST(Threads, AStallCountsAsAThirdOfASecond) {
    struct Stalling : ManualClock {
        double LongestStep() const override { return 1.0 / 3; }
    };
    auto clock = std::make_shared<Stalling>();
    Time::SetSource(clock);
    clock->Advance(5);
    Time::BeginFrame();
    // The 5 seconds that passed are cut to the longest step for Delta, while UnscaledDelta and
    // Real keep them all.
    EXPECT_NEAR(Time::Delta(), 1.0 / 3, 1e-9);
    EXPECT_EQ(Time::UnscaledDelta(), 5);
    EXPECT_EQ(Time::Real(), 5);
    EXPECT_EQ(Time::Frame(), 1);
    Time::SetSource(nullptr);
}

} // namespace
