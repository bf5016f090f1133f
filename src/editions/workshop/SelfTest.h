#pragma once

#include "engine/base/Event.h"
#include "engine/base/Files.h"
#include "engine/scene/Object.h"

#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Tries a part of the program from inside it. Where runtime tests are switched on (LumoraConfig::enableRuntimeTests),
/// each one in the scene runs once by itself, a second after the start. They take turns, so that none meets what
/// another one has changed for a moment. All that they find is gathered here.
class SelfTest : public Component {
public:
    /// What one of them has found so far.
    struct Findings {
        std::string test;
        int passed = 0, failed = 0, skipped = 0;
        /// A line for each failed check.
        std::vector<std::string> failures;
        bool over = false;
    };
    /// In the order in which they were begun, also of those that are gone.
    static const std::deque<Findings>& Results() { return results; }
    /// Nothing runs, and nothing waits for its turn.
    static bool AllOver();
    /// What they write goes here, for a look at it. It may be deleted at any time, and the user's own folders stay as
    /// they are.
    static Path Folder() { return Folders::Cache() / "workshop"; }
    /// A check was made, or a test has begun or ended.
    static inline Event<> onResult;
    static inline Event<const Findings&> onOver;
    /// As at the start of the program. For tests.
    static void Forget();

    void Start() override;

protected:
    /// All its checks. What it changes it puts back, in destructors: an error may end it at any point.
    virtual Routine RunTest() = 0;
    /// Off: somebody has to call Begin.
    virtual bool RunsOnStart() const { return true; }
    /// Runs it as soon as no other one does; its old result is forgotten. Nothing while it runs or waits.
    void Begin();
    bool IsRunning() const { return result && !result->over; }

    /// Each check ends in one of these. What the log says of it is up to the test.
    void Pass();
    void Fail(std::string what);
    void Skip();
    /// Passes silently; an error in the log names what failed: "[QuizOutcomeTest] FAIL: " and the name.
    void Assert(std::string_view name, bool holds);
    /// "[ApiTestRunner]   <color=green>PASS</color> " and the text.
    std::string ResultLine(std::string_view colour, std::string_view word, std::string_view text) const;

    const Findings& Found() const { return *result; }

private:
    struct Turn;
    Routine TakeTurn();

    static inline std::deque<Findings> results;
    static inline Ref<SelfTest> atWork;
    Findings* result = nullptr;
};

} // namespace lumora
