#include "editions/workshop/server/ApiTestRunner.h"

#include "editions/workshop/KeptValues.h"
#include "editions/workshop/server/ApiAuthVectorTest.h"
#include "editions/workshop/server/ApiServiceTests.h"
#include "editions/workshop/server/SlugifyTest.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/preferences/ServerSettings.h"
#include "services/telemetry/Loggly.h"
#include "state/tour/TourLists.h"

namespace lumora {

namespace {

constexpr std::string_view rule = "[ApiTestRunner] ========================================";

bool IsAllowed(std::string_view key) { return KeyValueStore::Get().GetInteger(key).value_or(1) == 1; }

/// Gives the edition a pretended server with a key while the tests run; nothing is sent to it. Restores everything that
/// its answers change.
class PretendedServer {
public:
    PretendedServer(Component& host, const std::string& address) {
        AppSettings& settings = Customization::Get().appSettings;
        settings.useApiV2 = true;
        settings.serverUrlV2 = address;
        settings.apiKey = ApiAuthVectorTest::key;
        ApiClient::SetTransport(std::make_shared<MockTransport>(host));
    }
    PretendedServer(const PretendedServer&) = delete;
    ~PretendedServer() {
        ApiClient::SetTransport(transport);
        Customization::Get().appSettings = edition;
        TourLists::xmlFilesFeatured = featured;
        TourLists::xmlFilesAssetBundles = bundles;
        Loggly::SetLogSettings(allowLog, allowErrors);
        ServerSettings::Settings = settings;
        ServerSettings::onSettingsParsed(ServerSettings::Settings);
    }

private:
    KeptValues values{{"V2_AppConfig_Json", "V2_AppConfig_Version", "V2_FeaturedTours_Json", "FeaturedToursFrom",
                       "EasyUrlPath", "EasyUrlInfo", "EasyUrlStatus", "EasyUrlPlaceholder", "AllowLog", "AllowLogError",
                       "SettingsMessage"},
                      {&preferences.serverJSON, &preferences.featuredToursUrl, &preferences.manualServerUrl}};
    std::shared_ptr<IApiTransport> transport = ApiClient::Transport();
    AppSettings edition = Customization::Get().appSettings;
    TourList featured = TourLists::xmlFilesFeatured, bundles = TourLists::xmlFilesAssetBundles;
    ServerSettings::Table settings = ServerSettings::Settings;
    bool allowLog = IsAllowed("AllowLog"), allowErrors = IsAllowed("AllowLogError");
};

} // namespace

void ApiTestRunner::ReportPass(std::string_view testName) {
    Log::Info("{}", ResultLine("green", "PASS", testName));
    Pass();
}

void ApiTestRunner::ReportFail(std::string_view testName, std::string_view reason) {
    std::string what = fmt::format("{}: {}", testName, reason);
    Log::Info("{}", ResultLine("red", "FAIL", what));
    Fail(std::move(what));
}

void ApiTestRunner::Report(std::string_view testName, bool passes, std::string_view reasonIfNot) {
    passes ? ReportPass(testName) : ReportFail(testName, reasonIfNot);
}

Routine ApiTestRunner::RunTest() {
    if (serverUrlV2.empty()) serverUrlV2 = Customization::Get().appSettings.serverUrlV2;
    if (!serverUrlV2.empty()) return RunAllTests();
    Skip();
    Log::Warning("[ApiTestRunner] V2 API not enabled (serverUrlV2 empty), skipping tests");
    return {};
}

Routine ApiTestRunner::RunAllTests() {
    for (auto line : {rule, std::string_view("[ApiTestRunner] Starting V2 API Runtime Tests"), rule})
        Log::Info("{}", line);
    {
        PretendedServer server(*this, serverUrlV2);
        co_await Run<SlugifyTest>();
        co_await Run<ApiAuthVectorTest>();
        co_await Run<ApiConfigTest>();
        co_await Run<ApiFeaturedToursTest>();
        co_await Run<ApiErrorReportTest>();
    }
    Log::Info("{}", rule);
    Log::Info("[ApiTestRunner] <color={}>Results: {}/{} passed</color>", Found().failed ? "red" : "green",
              Found().passed, Found().passed + Found().failed);
    Log::Info("{}", rule);
}

/// Runs one test. If it breaks off, it has failed, and the next one still runs.
Routine ApiTestRunner::Run(IRuntimeTest& test) {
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
