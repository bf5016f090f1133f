/*
 * Runs the tests of the edition's web API and gathers their results in one place. RunTest goes on
 * to RunAllTests only if the edition names a V2 server. Run hands this runner to a test, awaits it
 * and turns an exception that leaves it into a failure.
 */
#include "editions/workshop/ApiTestRunner.h"

#include "editions/workshop/SlugifyTest.h"
#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"

namespace lumora {

static constexpr std::string_view rule = "[ApiTestRunner] ========================================";

void ApiTestRunner::ReportPass(std::string_view testName) {
    Log::Info("{}", ResultLine("green", "PASS", testName));
    Pass();
}

void ApiTestRunner::ReportFail(std::string_view testName, std::string_view reason) {
    std::string what = fmt::format("{}: {}", testName, reason);
    Log::Info("{}", ResultLine("red", "FAIL", what));
    Fail(std::move(what));
}

Routine ApiTestRunner::RunTest() {
    if (!Customization::Get().appSettings.serverUrlV2.empty()) return RunAllTests();
    Log::Warning("[ApiTestRunner] V2 API not enabled (serverUrlV2 empty), skipping tests");
    return {};
}

Routine ApiTestRunner::RunAllTests() {
    for (auto line : {rule, std::string_view("[ApiTestRunner] Starting V2 API Runtime Tests"), rule})
        Log::Info("{}", line);
    co_await Run<SlugifyTest>();
    Log::Info("{}", rule);
    // The second number is the sum of both counts: 3 passed and 1 failed print "3/4", in red.
    Log::Info("[ApiTestRunner] <color={}>Results: {}/{} passed</color>", Found().failed ? "red" : "green",
              Found().passed, Found().passed + Found().failed);
    Log::Info("{}", rule);
}

Routine ApiTestRunner::Run(IRuntimeTest& test) {
    // Destroys the test's object when the routine's frame goes, also after an exception. The Ref
    // is checked because the object may be gone by then.
    struct Stay {
        ~Stay() {
            if (object) object->Destroy();
        }
        Ref<Object> object;
    } stay{&test.GetObject()};
    test.testRunner = this;
    std::string error;
    try {
        co_await test.RunTests();
    } catch (const std::exception& fault) {
        error = fault.what();
    }
    if (!error.empty()) ReportFail(test.Type().name, "it ended by an error: " + error);
}

} // namespace lumora
