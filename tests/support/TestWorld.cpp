/*
 * Replaces the program's input, clock, log output and folders with those of a test, then steps a
 * world on them frame by frame. The replacements come before the world is created, so that it
 * starts with them. Log lines are collected under a mutex, because they may come from other
 * threads; Logged marks them as expected, and the destructor reports unmarked errors.
 */
#include "support/TestWorld.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Workers.h"
#include "support/TestPaths.h"

#include <gtest/gtest.h>

#include <cmath>

namespace lumora {

static ScriptedInput& NewInput() {
    auto input = std::make_shared<ScriptedInput>();
    Input::SetSource(input);
    return *input;
}

/// Tests expect English, whatever the language of the machine.
[[maybe_unused]] static const int speaksEnglish = setenv("LANGUAGE", "en", true);

TestWorld::TestWorld() : input(NewInput()) {
    Log::SetTerminal(false);
    listening = Log::Listen([this](const LogLine& line) {
        std::lock_guard lock(mutex);
        lines.push_back({line});
    });
    Folders::SetData(folder / "data");
    Folders::SetAssets(TestPaths::assets);
    Time::SetSource(clock);
    world = std::make_unique<World>();
}

TestWorld::~TestWorld() {
    // The world ends while its input, clock and folders are still set. The log is checked last, so
    // that errors during this teardown count too.
    world.reset();
    Workers::Drain();
    RunPosted(); // takes answers that nobody needs any more
    KeyValueStore::Close();
    Input::SetSource(nullptr);
    Time::SetSource(nullptr);
    Folders::SetData({});
    CheckLog();
}

void TestWorld::Step(double seconds) {
    clock->Advance(seconds);
    world->Step();
}

void TestWorld::Run(double seconds) {
    // Time is rounded to whole frames: 0.99 seconds are 59.4 frames and run 59, and less than half
    // a frame runs none.
    for (long frames = std::lround(seconds * 60); frames > 0; frames--) Step();
}

bool TestWorld::StepUntil(const std::function<bool()>& condition, double limit) {
    double end = Time::UnscaledNow() + limit;
    // The condition is asked before the time, so it can hold without a step and still counts after
    // the step that passes the limit.
    while (!condition()) {
        if (Time::UnscaledNow() > end) return false;
        // While an answer is pending, game time must not run ahead of real time.
        WaitForPosted(detail::Awaited::count > 0 ? 1.0 / 60 : 0.0002);
        Step();
    }
    return true;
}

bool TestWorld::Logged(std::string_view part) {
    std::lock_guard lock(mutex);
    bool found = false;
    // Marks every matching line, not just the first, so one call covers repeats of an error, but
    // none that is logged later.
    for (Line& line : lines)
        if (line.line.text.find(part) != std::string::npos) found = line.expected = true;
    return found;
}

std::string TestWorld::LogText() const {
    std::lock_guard lock(mutex);
    std::string text;
    for (const Line& line : lines)
        text += line.line.text + (line.line.trace.empty() ? "" : " " + line.line.trace) + "\n";
    return text;
}

void TestWorld::CheckLog() {
    std::lock_guard lock(mutex);
    for (const Line& line : lines)
        if (!line.expected && line.line.type != LogType::Log && line.line.type != LogType::Warning)
            ADD_FAILURE() << "logged: " << line.line.text << " " << line.line.trace;
}

} // namespace lumora
