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

/// A world that a test steps by hand: time passes only here, devices move only by `input`, and the program's data
/// stands in an empty folder. An error that is logged and not asked for with Logged makes the test fail.
class TestWorld {
public:
    TestWorld();
    ~TestWorld();

    /// One frame, so many seconds after the last one.
    void Step(double seconds = 1.0 / 60);
    /// Frame after frame: ten seconds cost a millisecond.
    void Run(double seconds);
    /// Steps until the condition holds; false when it doesn't after so many seconds. Workers, downloads and servers get
    /// the real time that they need for it.
    [[nodiscard]] bool StepUntil(const std::function<bool()>& condition, double limit = 30);

    /// Whether a line with this text was logged, on any thread.
    bool Logged(std::string_view part);
    /// Every line so far, to show it.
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
