#pragma once

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Input.h"
#include "engine/scene/World.h"
#include "support/TemporaryFolder.h"

#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// A world that a test steps by hand: time only passes here, only `input` moves the devices, and the program's data is
/// in an empty folder. The test fails if an error is logged that it does not check with Logged.
class TestWorld {
public:
    TestWorld();
    ~TestWorld();

    /// Runs one frame that begins this many seconds after the last one.
    void Step(double seconds = 1.0 / 60);
    /// Runs frames for this time. Ten seconds cost a millisecond.
    void Run(double seconds);
    /// Runs frames until the condition holds; false after `limit` seconds. Workers, downloads and servers get the real
    /// time that they need.
    [[nodiscard]] bool StepUntil(const std::function<bool()>& condition, double limit = 30);

    /// Whether a line with this text was logged, on any thread.
    bool Logged(std::string_view part);
    /// All log lines so far.
    std::string LogText() const;

    const TemporaryFolder folder;
    const std::shared_ptr<ManualClock> clock = std::make_shared<ManualClock>();
    ScriptedInput& input;

private:
    struct Line {
        LogLine line;
        bool expected = false;
    };
    void CheckLog();

    mutable std::mutex mutex;
    std::vector<Line> lines;
    Subscription listening;
    std::unique_ptr<World> world;
};

} // namespace lumora
