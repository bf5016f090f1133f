#pragma once

#include "engine/base/Event.h"
#include "engine/base/Files.h"
#include "engine/scene/Object.h"

#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Tests a part of the program from inside. If runtime tests are switched on (LumoraConfig::enableRuntimeTests), every
/// self-test in the scene runs once, a second after the start. They run one after another, so that none sees temporary
/// changes of another. The results of all are collected here.
class SelfTest : public Component {
public:
    /// What one test has found so far.
    struct Findings {
        std::string test;
        int passed = 0, failed = 0, skipped = 0;
        /// One line for each failed check.
        std::vector<std::string> failures;
        bool over = false;
    };
    /// In the order in which the tests began; includes tests that no longer exist.
    static const std::deque<Findings>& Results() { return results; }
    /// Whether no test runs or waits.
    static bool AllOver();
    /// The tests write here and not into the user's folders. The folder may be deleted at any time.
    static Path Folder() { return Folders::Cache() / "workshop"; }
    /// Called when a check was made, and when a test begins or ends.
    static inline Event<> onResult;
    static inline Event<const Findings&> onOver;
    /// Clears all results, for tests of this class.
    static void Forget();

    void Start() override;

protected:
    /// Makes all checks. It must restore what it changes in destructors, because an error may end it at any point.
    virtual Routine RunTest() = 0;
    /// If false, the test only runs when Begin is called.
    virtual bool RunsOnStart() const { return true; }
    /// Runs the test as soon as no other one runs, and forgets its old result. Does nothing while the test runs or
    /// waits.
    void Begin();
    bool IsRunning() const { return result && !result->over; }

    /// Every check must end in Pass, Fail or Skip. The test writes its own log lines.
    void Pass();
    void Fail(std::string what);
    void Skip();
    /// Passes silently. If the check fails, logs an error that names it: "[QuizOutcomeTest] FAIL: " and the name.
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
