/*
 * Lets self-tests take turns and collects their findings in one static list. Begin enters a fresh
 * result and starts TakeTurn, which waits until the test in atWork is over and then runs its own.
 * A Turn closes the result in its destructor, so listeners hear of the end after an error too.
 */
#include "editions/workshop/SelfTest.h"

#include "engine/base/Log.h"
#include "foundation/edition/LumoraConfig.h"

#include <algorithm>

namespace lumora {

/// Marks a test as over, however it ends.
struct SelfTest::Turn {
    explicit Turn(Findings& begun) : result(begun) {}
    Turn(const Turn&) = delete;
    ~Turn() {
        // The flag is set after RunTest has completed, so an exception counts as a failure even if
        // all checks before it passed.
        if (!finished) {
            result.failed++;
            result.failures.emplace_back("it ended before its last check");
        }
        result.over = true;
        onOver(result);
        onResult();
    }
    Findings& result;
    bool finished = false;
};

bool SelfTest::AllOver() { return std::ranges::all_of(results, &Findings::over); }

void SelfTest::Forget() {
    results.clear();
    onResult.RemoveAll();
    onOver.RemoveAll();
}

void SelfTest::Start() {
    if (LumoraConfig::Get().enableRuntimeTests && RunsOnStart()) Begin();
}

void SelfTest::Begin() {
    if (IsRunning()) return;
    // A deque doesn't move its elements when it grows at the end, so this pointer stays valid as
    // other tests begin. A repeated run reuses its entry.
    if (!result) result = &results.emplace_back();
    *result = {.test = std::string(Type().name)};
    StartRoutine(TakeTurn());
    onResult();
}

Routine SelfTest::TakeTurn() {
    Turn turn(*result);
    co_await Seconds(1);
    co_await Until([this] { return !atWork || atWork == this || !atWork->IsRunning(); });
    // Nothing suspends between the wait and this line, so two waiting tests can't both take the
    // turn.
    atWork = this;
    try {
        co_await RunTest();
        turn.finished = true;
    } catch (...) {
        Log::Caught(std::string(Type().name) + ".RunTest");
    }
}

void SelfTest::Pass() {
    result->passed++;
    onResult();
}

void SelfTest::Fail(std::string what) {
    result->failed++;
    result->failures.push_back(std::move(what));
    onResult();
}

void SelfTest::Skip() {
    result->skipped++;
    onResult();
}

void SelfTest::Assert(std::string_view name, bool holds) {
    if (holds) return Pass();
    Fail(std::string(name));
    Log::Error("[{}] FAIL: {}", Type().name, name);
}

std::string SelfTest::ResultLine(std::string_view colour, std::string_view word, std::string_view text) const {
    return fmt::format("[{}]   <color={}>{}</color> {}", Type().name, colour, word, text);
}

} // namespace lumora
