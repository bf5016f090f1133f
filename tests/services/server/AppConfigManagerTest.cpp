/*
 * Checks how the configuration from the server is fetched, stored, applied and taken back. Serve
 * sets the next answer, and Fetch runs one request to its end and returns what the callback heard.
 * Some tests talk to the manager directly, others go through ServerStart, which fetches on its own
 * and sets a flag when the start may go on. Values land in preferences, the key-value store and
 * the edition's settings, so a second manager can show what outlasts the first.
 */
#include "services/server/AppConfigManager.h"

#include "content/InternetManager.h"
#include "foundation/ports/StartupFlags.h"
#include "services/ServedEdition.h"
#include "services/server/ServerStart.h"

namespace lumora {
namespace {

struct AppConfigTest : ServedEdition {
    void Serve(Json config, WebServer::Answer answer = {}) {
        // emplace leaves an existing key alone: a test that names a version keeps it, the others
        // get 1. Without a version the answer would be rejected.
        if (config.is_object()) config.emplace("config_version", 1);
        answer.body = config.dump();
        server.Answer("/config/app.php", answer);
    }
    // A callback that came twice would show as "yesyes".
    std::string Fetch(AppConfigManager& manager) {
        std::string heard;
        Complete(manager.FetchConfig([&](bool success) { heard += success ? "yes" : "no"; }));
        return heard;
    }
    // The dash stands for a missing key, which keeps it apart from a stored empty text.
    static std::string Stored(std::string_view key) { return KeyValueStore::Get().GetText(key).value_or("-"); }
};

TEST_F(AppConfigTest, WhatTheServerSetsHoldsUntilItSaysOtherwise) {
    edition.serverFeaturedUrl = "https://ours";
    Serve({{"config_version", 7},
           {"start_tour", "https://x/pano.xml"},
           {"featured_tours_url", "https://theirs"},
           {"remote_server", "10.0.0.1"},
           {"messages", {{"splash", "Hello"}, {"settings", "Ask us"}}},
           {"easy_url", {{"path", "https://keys"}, {"info", ""}, {"status", nullptr}}},
           {"logging", {{"allow_log", false}, {"allow_log_error", true}}},
           {"settings", {{"LoginServerUrl", "https://secret"}}}});
    AppConfigManager manager;
    ASSERT_EQ(Fetch(manager), "yes");
    EXPECT_EQ(server.Taken("/config/app.php").front().dump(), R"({"app_name":"Our App!","device_type":""})");
    EXPECT_EQ(Stored("EasyUrlPath") + Stored("EasyUrlInfo") + Stored("EasyUrlStatus"), "https://keys-");
    EXPECT_EQ(Stored("SettingsMessage"), "Ask us");
    EXPECT_EQ(KeyValueStore::Get().GetInteger("AllowLog"), 0);
    EXPECT_EQ(preferences.manualServerUrl.Get(), "10.0.0.1");
    EXPECT_EQ(edition.serverFeaturedUrl, "https://theirs");
    EXPECT_EQ(ServerSettings::Settings["LoginServerUrl"], "https://secret");
    EXPECT_FALSE(world.Logged("https://secret")) << "it could be a token";

    // Nothing is fetched here: the new manager gets its values from what the first one stored.
    AppConfigManager next;
    EXPECT_EQ(next.GetStartTourUrl() + next.SplashMessage().value(), "https://x/pano.xmlHello");
    EXPECT_EQ(next.CachedConfigVersion(), 7);

    // Settings of the wrong type are logged and skipped, but the answer as a whole still counts.
    // Whatever it no longer names is taken back.
    Serve({{"settings", Json::array({1})}});
    EXPECT_EQ(Fetch(manager), "yes");
    EXPECT_EQ(preferences.manualServerUrl.Get(), "");
    EXPECT_EQ(manager.SplashMessage(), "");
    EXPECT_TRUE(world.Logged("not a JSON object (array)"));
    EXPECT_EQ(edition.serverFeaturedUrl + preferences.featuredToursUrl.Get(), "https://ours");
    EXPECT_TRUE(ServerSettings::Settings.Empty());
}

TEST_F(AppConfigTest, WhatTheServerNoLongerNamesIsTakenBackUnlessTheUserHasChosen) {
    edition.autoStartAddress = "ours";
    // Makes the edition's address the value that the preference falls back to when the server
    // names none.
    Preferences::Init();
    // Plays one program start with the given answer and returns the start tour and the server
    // address, parted by a space. Manager and flag are reset first, because the wait would
    // otherwise end at once on the flag of the previous start.
    auto start = [&](Json config) {
        Serve(std::move(config));
        AppConfigManager::Reset();
        StartupSequence::configurationDone = false;
        Object& object = Object::Create("ServerStart");
        object.Add<ServerStart>();
        EXPECT_TRUE(world.StepUntil([] { return StartupSequence::configurationDone; }));
        object.Destroy();
        return preferences.autoStartAddress.Get() + " " + preferences.manualServerUrl.Get();
    };
    // A missing key and a null or empty one mean the same: the server has no wish. "ours " ends in
    // the space because no server address is left.
    for (Json none : {Json::object(), Json{{"start_tour", nullptr}, {"remote_server", ""}}}) {
        EXPECT_EQ(start({{"start_tour", "theirs"}, {"remote_server", "station"}}), "theirs station");
        EXPECT_EQ(start(none), "ours ");
    }
    start({{"remote_server", "station"}});
    // The stored value now differs from the one the server had set, so it counts as the user's
    // choice and survives an answer without a server.
    preferences.manualServerUrl.Set("the user's");
    EXPECT_EQ(start(Json::object()), "ours the user's");
    ResetStartupFlags();
}

TEST_F(AppConfigTest, AScreenAsksAgainWithTheInternetAndUntilItsStartTourOpens) {
    edition.autoStart = true;
    edition.menuEnabled = false;
    auto asked = [&] { return server.Taken("/config/app.php").size(); };
    auto isToOpen = [&](const char* tour) {
        return world.StepUntil([&] { return preferences.autoStartAddress.Get() == tour; }, 60);
    };
    server.Answer("/config/app.php", {.cut = true});
    Object::Create("ServerStart").Add<ServerStart>();
    // The failed request must not hold up the start; the configuration counts as done even without
    // an answer.
    ASSERT_TRUE(world.StepUntil([] { return StartupSequence::configurationDone; }));
    Serve({{"start_tour", "misspelt"}});
    InternetManager::onInternetAvailable();
    EXPECT_TRUE(isToOpen("misspelt"));
    size_t before = asked();
    InternetManager::onInternetAvailable();
    world.Run(35);
    EXPECT_EQ(asked(), before) << "it knows";

    // A start tour that fails is reason to ask again, since the name may be corrected on the
    // server meanwhile. The asking goes on until a tour has loaded.
    EventManager::onTourFailed("there is no such tour");
    EXPECT_TRUE(world.StepUntil([&] { return asked() > before; }, 60));
    Serve({{"start_tour", "right"}});
    EXPECT_TRUE(isToOpen("right"));
    // The loaded tour ends the asking, so the count must stand still from here on.
    EventManager::onTourConfigLoaded("pano.xml", "");
    before = asked();
    world.Run(35);
    EXPECT_EQ(asked(), before);
    ResetStartupFlags();
}

TEST_F(AppConfigTest, NoOtherAnswerChangesAnything) {
    Serve({{"start_tour", "kept"}});
    AppConfigManager manager;
    ASSERT_EQ(Fetch(manager), "yes");
    // Six answers that must not replace the stored configuration: a foreign page, a list, an
    // object without a version, a version that is no number, an error status and a broken
    // connection. They bypass Serve, which would add a version to the empty object.
    for (WebServer::Answer wrong : {WebServer::Answer{.body = "<html>Sign in</html>"},
                                    {.body = "[]"},
                                    {.body = "{}"},
                                    {.body = R"({"config_version": "x"})"},
                                    {.status = 500},
                                    {.cut = true}}) {
        server.Answer("/config/app.php", wrong);
        EXPECT_EQ(Fetch(manager), "no") << wrong.body;
        EXPECT_EQ(manager.GetStartTourUrl(), "kept");
        // A fresh manager reads the store, so this checks that the failure has not overwritten it
        // either.
        EXPECT_EQ(AppConfigManager().GetStartTourUrl(), "kept");
    }
}

TEST_F(AppConfigTest, ANewerVersionIsFetchedOnceAndAgainWhenThatFailed) {
    AppConfigManager manager;
    int stale = 0;
    Subscription listening = manager.onConfigVersionStale.Add([&] { stale++; });
    EXPECT_TRUE(manager.UpdateConfigVersion(10));
    // An older version is no news: the listener is not called and the cached version stays at 10.
    EXPECT_FALSE(manager.UpdateConfigVersion(3));
    EXPECT_EQ(std::pair(stale, manager.CachedConfigVersion()), std::pair(1, 10));
    server.Answer("/config/app.php", {.status = 503});
    EXPECT_EQ(Fetch(manager), "no");
    // The version is the same as before, but its fetch has failed, so it is announced a second
    // time.
    EXPECT_TRUE(manager.UpdateConfigVersion(10));

    Serve({{"config_version", 10}}, {.delay = 0.05});
    std::string heard;
    auto hear = [&](bool success) { heard += success ? "yes " : "no "; };
    struct Host : Component {};
    Host& host = Object::Create("Host").Add<Host>();
    host.StartRoutine(manager.FetchConfig(hear));
    // The first request is still held back by the delay. A second one is turned away at once with
    // "no" and does not wait for the first.
    host.StartRoutine(manager.FetchConfig(hear));
    EXPECT_EQ(heard, "no ") << "one is on its way";
    // Version 11 becomes known while the answer with version 10 is on its way. The count reaches 4
    // through 10, 10 again after the failure, 11, and 11 once more when the fetch ends with the
    // older version.
    EXPECT_TRUE(manager.UpdateConfigVersion(11));
    ASSERT_TRUE(world.StepUntil([&] { return heard == "no yes "; }));
    EXPECT_EQ(stale, 4) << "who would not fetch a second one meanwhile hears it again";
}

} // namespace
} // namespace lumora
