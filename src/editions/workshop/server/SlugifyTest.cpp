/*
 * Runs a table of names through ApiConfig::Slugify and reports each outcome to the test runner. A
 * row with a slug must give exactly that text, and a row with an empty slug must be refused. Both
 * checks catch standard exceptions, so one bad row doesn't keep the next from running.
 */
#include "editions/workshop/server/SlugifyTest.h"

#include "editions/workshop/server/ApiTestRunner.h"
#include "engine/base/Log.h"
#include "services/server/ApiConfig.h"

#include <stdexcept>

namespace lumora {

namespace {

/// Names and their slugs. A name with an empty slug is refused.
const std::pair<std::string, std::string> slugs[] = {{"VR Lumora Pro", "vr-lumora-pro"},
                                                     {"7Lakeview", "7lakeview"},
                                                     {"My App (Beta)", "my-app-beta"},
                                                     {"---A---", "a"},
                                                     {"a", "a"},
                                                     {"HELLO_WORLD", "hello-world"},
                                                     {"multiple___dashes", "multiple-dashes"},
                                                     {"Trailing-Dash-", "trailing-dash"},
                                                     {std::string(70, 'a'), std::string(64, 'a')},
                                                     {std::string(63, 'a') + " b", std::string(63, 'a')},
                                                     {"", ""},
                                                     {"!!!", ""},
                                                     {"------", ""}};

} // namespace

Routine SlugifyTest::RunTests() {
    Log::Info("[SlugifyTest] Starting...");
    // In the row with 63 letters and " b", the slug would have 65 characters. Cut to 64 it ends in
    // a dash, which must go too, so 63 letters are expected.
    for (auto& [input, slug] : slugs) slug.empty() ? ExpectThrow(input) : ExpectSlug(input, slug);
    Log::Info("[SlugifyTest] Done.");
    co_return;
}

void SlugifyTest::ExpectSlug(const std::string& input, const std::string& expected) const {
    std::string name = fmt::format("Slugify(\"{}\") -> \"{}\"", input, expected);
    try {
        std::string slug = ApiConfig::Slugify(input);
        testRunner->Report(name, slug == expected, fmt::format("got \"{}\"", slug));
    } catch (const std::exception& error) {
        testRunner->ReportFail(name, fmt::format("threw an error: {}", error.what()));
    }
}

void SlugifyTest::ExpectThrow(const std::string& input) const {
    std::string name = fmt::format("Slugify(\"{}\") throws", input);
    try {
        // Slugify runs before ReportFail, so if it throws, nothing is reported here.
        testRunner->ReportFail(name, fmt::format("expected throw, got \"{}\"", ApiConfig::Slugify(input)));
    } catch (const std::runtime_error&) {
        // Only std::runtime_error counts as a refusal. This handler must stay before the one for
        // std::exception, which would otherwise take it.
        testRunner->ReportPass(name);
    } catch (const std::exception& error) {
        testRunner->ReportFail(name, fmt::format("expected a refusal, got: {}", error.what()));
    }
}

} // namespace lumora
