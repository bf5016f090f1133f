#include "editions/workshop/server/ApiServiceTests.h"

#include "editions/workshop/server/ApiTestRunner.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/preferences/ServerSettings.h"
#include "services/server/AppConfigManager.h"
#include "services/server/FeaturedToursManager.h"
#include "services/telemetry/ErrorReportClient.h"
#include "state/tour/TourLists.h"

namespace lumora {

namespace {

/// Answers of the server. No server listens at the addresses in them.
namespace ApiTestResponses {
constexpr const char *DefaultConfig = R"({
    "config_version": 1, "start_tour": null, "featured_tours_url": null, "remote_server": "", "settings": null,
    "messages": {"splash": "", "settings": ""},
    "easy_url": {"path": "http://127.0.0.1:9/keywords", "info": "", "status": "", "placeholder": ""},
    "media": {"splash": null, "menupano": null, "screenlogo": null},
    "logging": {"allow_log": true, "allow_log_error": true},
    "update": {"version_number": 0, "version_name": null, "message": null}})",
                     *ConfigWithSettings = R"({
    "config_version": 3, "settings": {"TestSettingKeyV2": "http://127.0.0.1:9/menu"}, "easy_url": {"path": ""}})",
                     *FeaturedTours = R"({"tours": [
    {"title": "Tour One", "author": "Author", "url": "http://127.0.0.1:9/tour1.xml", "image_url": null,
     "is_asset_bundle": false, "allow_storage": false},
    {"title": "Tour Two", "author": "Author", "url": "http://127.0.0.1:9/tour2.xml", "image_url": null,
     "is_asset_bundle": false, "allow_storage": false}]})",
                     *ErrorReportOk = R"({"ok": true})";
}

constexpr const char* testKey = "TestSettingKeyV2";

bool IsKept() { return preferences.serverJSON.Get().find(testKey) != std::string::npos; }

std::function<void(bool)> Into(bool& success) {
    return [&success](bool answer) { success = answer; };
}

} // namespace

std::shared_ptr<MockEndpoint> ApiServiceTest::Serve(std::string_view addressFragment, MockEndpoint endpoint) {
    auto served = std::make_shared<MockEndpoint>(std::move(endpoint));
    auto transport = std::make_shared<MockTransport>(*this);
    transport->When(addressFragment, served);
    ApiClient::SetTransport(transport);
    return served;
}

std::shared_ptr<MockEndpoint> ApiServiceTest::Serve(std::string_view addressFragment, std::string answer) {
    return Serve(addressFragment, {.response = ApiResponse::Ok(std::move(answer))});
}

Routine ApiConfigTest::RunTests() {
    Log::Info("[ApiConfigTest] Starting...");
    co_await FetchAndCache_RoundTrip();
    ConfigVersion_HigherTriggersRefetch();
    ConfigVersion_SameOrLower_NoRefetch();
    co_await Settings_AppliedFromConfig();
    co_await Settings_NullResets();
    Log::Info("[ApiConfigTest] Done.");
}

Routine ApiConfigTest::FetchAndCache_RoundTrip() {
    Serve("config/app", ApiTestResponses::DefaultConfig);
    bool success = false;
    co_await AppConfigManager().FetchConfig(Into(success));
    int kept = AppConfigManager().CachedConfigVersion();
    testRunner->Report(__func__, success && kept == 1, fmt::format("Success={}, Config={}", success, kept));
}

void ApiConfigTest::ConfigVersion_HigherTriggersRefetch() {
    AppConfigManager manager;
    bool fetchAgain = manager.UpdateConfigVersion(10);
    testRunner->Report(__func__, fetchAgain && manager.CachedConfigVersion() == 10,
                       fmt::format("ShouldRefetch={}, Version={}", fetchAgain, manager.CachedConfigVersion()));
}

void ApiConfigTest::ConfigVersion_SameOrLower_NoRefetch() {
    AppConfigManager manager;
    manager.UpdateConfigVersion(5);
    testRunner->Report(__func__, !manager.UpdateConfigVersion(3) && !manager.UpdateConfigVersion(5),
                       "Should not refetch");
}

Routine ApiConfigTest::Settings_AppliedFromConfig() {
    Serve("config/app", ApiTestResponses::ConfigWithSettings);
    bool success = false;
    co_await AppConfigManager().FetchConfig(Into(success));
    const std::string* value = ServerSettings::Settings.Find(testKey);
    bool applied = value && *value == "http://127.0.0.1:9/menu";
    testRunner->Report(__func__, success && applied && IsKept(),
                       fmt::format("Success={}, Applied={}, Persisted={}", success, applied, IsKept()));
}

Routine ApiConfigTest::Settings_NullResets() {
    for (const char* answer : {ApiTestResponses::ConfigWithSettings, ApiTestResponses::DefaultConfig}) {
        Serve("config/app", answer);
        co_await AppConfigManager().FetchConfig();
    }
    bool cleared = !ServerSettings::Settings.Has(testKey);
    testRunner->Report(__func__, cleared && !IsKept(), fmt::format("Cleared={}, PrefCleared={}", cleared, !IsKept()));
}

Routine ApiFeaturedToursTest::RunTests() {
    Log::Info("[ApiFeaturedToursTest] Starting...");
    Customization::Get().appSettings.customFeaturedTours = false;
    co_await FetchTours_PopulatesMenu();
    co_await CacheValid_NoRefetch();
    Log::Info("[ApiFeaturedToursTest] Done.");
}

Routine ApiFeaturedToursTest::FetchTours_PopulatesMenu() {
    Serve("tours/featured", ApiTestResponses::FeaturedTours);
    TourLists::xmlFilesFeatured.Clear();
    bool success = false;
    FeaturedToursManager manager;
    co_await manager.FetchTours(Into(success));
    size_t count = TourLists::xmlFilesFeatured.Size();
    testRunner->Report(__func__, success && count == 2, fmt::format("Success={}, Count={}", success, count));
}

Routine ApiFeaturedToursTest::CacheValid_NoRefetch() {
    auto endpoint = Serve("tours/featured", ApiTestResponses::FeaturedTours);
    FeaturedToursManager manager;
    co_await manager.FetchTours();
    co_await manager.FetchTours();
    testRunner->Report(__func__, endpoint->callCount == 1,
                       fmt::format("CallCount={} (expected 1)", endpoint->callCount));
}

Routine ApiErrorReportTest::RunTests() {
    Log::Info("[ApiErrorReportTest] Starting...");
    co_await Submit_Success();
    co_await Submit_Failure_NoThrow();
    Log::Info("[ApiErrorReportTest] Done.");
}

Routine ApiErrorReportTest::Submit_Success() {
    auto endpoint = Serve("diagnostics/error-report", ApiTestResponses::ErrorReportOk);
    co_await ErrorReportClient::Submit("Exception", "Test error", "at Test.Run()");
    testRunner->Report(__func__, endpoint->callCount == 1, fmt::format("CallCount={}", endpoint->callCount));
}

Routine ApiErrorReportTest::Submit_Failure_NoThrow() {
    auto endpoint = Serve("diagnostics/error-report", MockEndpoint{.simulateNetworkError = true});
    co_await ErrorReportClient::Submit("Exception", "Test error", "at Test.Run()");
    testRunner->Report(__func__, endpoint->callCount == 1, fmt::format("CallCount={}", endpoint->callCount));
}

} // namespace lumora
