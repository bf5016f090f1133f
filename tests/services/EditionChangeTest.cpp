#include "foundation/edition/ServiceSettings.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/preferences/Consent.h"
#include "foundation/storage/Addresses.h"
#include "services/login/LoginManager.h"
#include "services/server/AppConfigManager.h"
#include "services/server/ConnectOrvex.h"
#include "services/server/FeaturedToursManager.h"
#include "services/server/ServerStart.h"
#include "state/tour/TourLists.h"
#include "support/EditionDatabase.h"
#include "support/EditionServer.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

/// Devices on which one version of an edition follows another.
struct EditionChange : testing::Test {
    using Edition = std::function<void()>;

    EditionChange() {
        std::string theirs = server.Address("/theirs/list.xml");
        Json words{{"config_version", 1},
                   {"start_tour", "server's"},
                   {"remote_server", "its"},
                   {"featured_tours_url", theirs},
                   {"messages", {{"splash", "Hello"}, {"settings", "Ask us"}}},
                   {"easy_url", {{"path", "https://keys"}}},
                   {"settings", {{"DemoUrl", "server's"}, {"LoginServerUrl", database.Address("/")}}}};
        server.Answer("/config/app.php", {.body = words.dump()});
        std::string older = fmt::format("<clientdata clientname='Ann' starttour='server&apos;s' remoteserver='its' "
                                        "customtours='{}'/><messages splash='Hello' settings='Ask us'/>"
                                        "<easyurl path='https://keys'/>",
                                        theirs);
        server.Plain().Serve("/client.php", {.body = "<lumora>" + older + "</lumora>"});
        for (std::string list : {"ours", "theirs", "newer"})
            server.Plain().Serve("/" + list + "/list.xml", {.body = "<lumora><tourlist_vr><tour url='a/' title='" +
                                                                    list + "'/></tourlist_vr></lumora>"});
    }

    ~EditionChange() override {
        Forget();
        TourLists::Reset();
        AppInfo::userName.clear();
        ConnectOrvex::clientDataLoaded = false;
    }

    /// A first version, with all that a server can say. Its users have been asked, and have agreed.
    void First() {
        settings.appName = "Our App!";
        settings.apiKey = EditionServer::key;
        settings.useApiV2 = !isOlderServer;
        (isOlderServer ? settings.serverUrl : settings.serverUrlV2) =
            server.Address(isOlderServer ? "/client.php" : "");
        settings.autoStartAddress = "our tour";
        settings.customFeaturedTours = settings.useLogin = true;
        settings.serverFeaturedUrl = server.Address("/ours/list.xml");
        settings.serverSettings = R"({"Settings": {"DemoUrl": "first"}})";
        settings.defaultLanguage = "de";
        ServiceSettings::Get().databaseUrl = database.Address();
        ServiceSettings::Get().databaseKey = EditionDatabase::key;
        Customization::Get().privacySettings.usePrivacyConsent = true;
    }

    /// What a program that ends forgets.
    static void Forget() {
        ResetStartupFlags();
        AppConfigManager::Reset();
        FeaturedToursManager::Reset();
        DatabaseClient::Reset();
    }

    /// Starts it as the player does, waits for all answers, and ends it.
    void Run(FreshDevice& device, const Edition& edition) {
        device.Restart();
        Forget();
        edition();
        ServerSettings::ForgetOtherServers();
        Preferences::Init();
        ServerSettings::LoadSettingsFromPrefs();
        LanguageTools::Init();
        struct Host : Component {};
        Host& host = Object::Create("Services").Add<Host>();
        host.GetObject().Add<ServerStart>();
        const std::string& named = settings.useApiV2 ? settings.serverUrlV2 : settings.serverUrl;
        bool speaks = named.starts_with(server.Address());
        EXPECT_TRUE(device.StepUntil([&] {
            return StartupSequence::configurationDone && (!speaks || preferences.autoStartAddress.Get() == "server's");
        }));
        LoginManager::Build();
        LoginManager::The().AutoLogin();
        bool listed = false;
        host.StartRoutine(FeaturedToursManager::Instance().FetchTours([&](bool) { listed = true; }));
        EXPECT_TRUE(device.StepUntil([&] { return listed && LoginManager::IsLoggedIn(); }));
        host.GetObject().Destroy();
        LoginManager::The().GetObject().Destroy();
        device.Step();
    }

    static std::string Shown() {
        auto& store = KeyValueStore::Get();
        std::string shown = fmt::format("{}, station {}, {}, {}, by {}, login at {}, customtours in {}, reports",
                                        preferences.autoStartAddress.Get(), preferences.manualServerUrl.Get(),
                                        ServerSettings::Settings["DemoUrl"], LanguageTools::CurrentLanguageCode(),
                                        store.GetText("UserName").value_or(""), DatabaseClient::ServerAddress(),
                                        FullUrl("customtours://a", ""));
        for (auto* word : {"SplashMessage", "SettingsMessage", "EasyUrlPath"})
            shown += ", " + store.GetText(word).value_or("no " + std::string(word));
        for (auto& [address, tour] : TourLists::xmlFilesFeatured) shown += ", " + tour.title;
        for (bool reports : {Consent::ToErrorLogging(), Consent::ToUsageLogging(), Consent::ToTracking()})
            shown += reports ? " on" : " off";
        return shown;
    }

    AppSettings& settings = Customization::Get().appSettings;
    EditionServer server;
    EditionDatabase database;
    bool isOlderServer = false;
};

TEST_F(EditionChange, ShowsTheSameOnAnOldDeviceAsOnANewOneButForWhatItsUserHasChosen) {
    EditionServer silent;
    silent.Plain().Serve("/", {.body = "<lumora/>"});
    EditionDatabase other;
    auto noServer = [&] {
        settings.useApiV2 = false;
        settings.serverUrl.clear();
    };
    auto& privacy = Customization::Get().privacySettings;
    const std::pair<const char*, Edition> changes[] = {
        {"no server", noServer},
        {"a server that is silent", [&] { settings.serverUrl = settings.serverUrlV2 = silent.Address(); }},
        {"newer settings and tours",
         [&] {
             noServer();
             settings.serverSettings = R"({"Settings": {"DemoUrl": "second"}})";
             settings.autoStartAddress = "our newer tour";
             settings.serverFeaturedUrl = server.Address("/newer/list.xml");
         }},
        {"no list that could be reached",
         [&] { noServer(), settings.serverFeaturedUrl = server.Address("/none.xml"); }},
        {"no reports",
         [&] { privacy.allowErrorLogging = privacy.allowRegularLogging = privacy.allowAnonymousTracking = false; }},
        {"another language", [&] { settings.defaultLanguage = "en"; }},
        {"another database", [&] { ServiceSettings::Get().databaseUrl = other.Address(); }},
    };
    for (bool older : {false, true})
        for (auto& [name, change] : changes) {
            SCOPED_TRACE(fmt::format("{}{}", name, older ? ", after the older interface" : ""));
            isOlderServer = older;
            auto next = [&] {
                First();
                privacy.usePrivacyConsent = false;
                change();
            };
            std::string onNewDevice;
            {
                FreshDevice device;
                Run(device, next);
                onNewDevice = Shown();
                device.Logged("Fetch failed");
            }
            FreshDevice device;
            Run(device, [&] { First(); });
            for (auto* each : preferences.Reports()) each->Set(true);
            for (int start = 0; start < 2; start++) Run(device, [&] { First(); });
            EXPECT_NE(Shown().find("server's, station its"), std::string::npos) << Shown();
            preferences.swipeAngle.Set(45);
            Run(device, next);
            EXPECT_EQ(Shown(), onNewDevice);
            EXPECT_EQ(preferences.swipeAngle.Get(), 45);
            device.Logged("Fetch failed");
        }
}

TEST_F(EditionChange, LeavesUsersTheirLanguageTheirStationAndTheirRefusals) {
    FreshDevice device;
    Run(device, [&] { First(); });
    preferences.language.Set("Deutsch");
    preferences.manualServerUrl.Set("the user's");
    preferences.consentUsageLogging.Set(false);
    Run(device, [&] {
        First();
        settings.useApiV2 = false;
        settings.defaultLanguage = "en";
        Customization::Get().privacySettings.usePrivacyConsent = false;
    });
    EXPECT_EQ(LanguageTools::CurrentLanguageCode(), "de");
    EXPECT_EQ(preferences.manualServerUrl.Get(), "the user's");
    EXPECT_TRUE(Consent::ToErrorLogging() && !Consent::ToUsageLogging());
}

} // namespace
} // namespace lumora
