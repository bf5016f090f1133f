/*
 * Drives the login manager against a database that runs within the test and checks which events
 * each step raises. Begin plays a program start: it points the settings at that database, builds
 * the manager and subscribes to its four events, which append words to one string. The tests
 * trigger logins, settings changes or restarts, and Outcome steps the device until that string
 * holds something, then hands it over and empties it. An event too many therefore shows up in the
 * following comparison.
 */
#include "services/login/LoginManager.h"

#include "content/InternetManager.h"
#include "foundation/edition/ServiceSettings.h"
#include "support/EditionDatabase.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

struct LoginManagerTest : testing::Test {
    LoginManagerTest() {
        database.AddUser("zoe-of-lima", "s3cret", 7);
        Begin();
    }
    // The flag and the client are static and would otherwise carry over into the next test.
    ~LoginManagerTest() override {
        DatabaseClient::Reset();
        InternetManager::internetAccessible = true;
    }

    /// Starts the program again.
    void Begin() {
        device.Restart();
        DatabaseClient::Reset();
        Customization::Get().appSettings.useLogin = true;
        ServiceSettings::Get().databaseUrl = database.Address();
        ServiceSettings::Get().databaseKey = EditionDatabase::key;
        Preferences::Init();
        LoginManager::Build();
        login = LoginManager::Instance();
        // Cleared before subscribing, so that words from the previous manager do not count for the
        // new start.
        heard.clear();
        login->onUserLoggedIn.Add(*login, [this] { heard += "user "; });
        login->onAppLoggedIn.Add(*login, [this] { heard += "app "; });
        login->onLoggedOut.Add(*login, [this] { heard += "out "; });
        // The reason itself becomes the word, so a refused password reads "wronglogin " and an
        // unreachable server "noserver ".
        login->onLoginFailed.Add(*login, [this](auto& reason) { heard += reason + " "; });
        device.Step();
    }
    // The old manager must be gone before Begin builds its successor. The database object stays,
    // so its accounts, disturbances and list of refusals reach across the restart.
    void BeginAgain() {
        login->GetObject().Destroy();
        device.Step();
        Begin();
    }
    /// Waits for the next outcome and returns the events.
    std::string Outcome() {
        // EXPECT does not stop the test: after a timeout the result is an empty string, and the
        // caller's comparison fails as well.
        EXPECT_TRUE(device.StepUntil([this] { return !heard.empty(); }));
        return std::exchange(heard, {});
    }

    FreshDevice device;
    EditionDatabase database;
    LoginManager* login = nullptr;
    std::string heard;
};

TEST_F(LoginManagerTest, ALoginIsRememberedUntilTheUserLeaves) {
    login->UserLogin("zoe-of-lima", "wrong");
    EXPECT_EQ(Outcome(), "wronglogin ");
    EXPECT_FALSE(LoginManager::IsLoggedIn());

    preferences.loginUsername.Set("zoe-of-lima");
    preferences.loginPassword.Set("s3cret");
    login->Login();
    EXPECT_EQ(Outcome(), "user ");
    EXPECT_TRUE(LoginManager::userloggedIn);
    EXPECT_EQ(DatabaseClient::CurrentAccount().userId, 7);

    BeginAgain();
    EXPECT_FALSE(LoginManager::IsLoggedIn());
    // Two calls must lead to one login. A second "user " would remain in the string and turn the
    // "out " expected below into "user out ".
    login->AutoLogin();
    login->AutoLogin();
    EXPECT_EQ(Outcome(), "user ");

    login->Logoff();
    EXPECT_EQ(Outcome(), "out ");
    EXPECT_TRUE(preferences.loginPassword.Get().empty());
    BeginAgain();
    // Logging off has emptied the stored password, so the automatic login has no user left and
    // falls back to the program's own login.
    login->AutoLogin();
    EXPECT_EQ(Outcome(), "app ") << "the program itself";
    // The single entry comes from the wrong password at the beginning; neither the remembered
    // login nor the program's own one was refused.
    EXPECT_EQ(database.Refusals(), std::vector<std::string>{"login: a wrong password"});

    // The log and the unencrypted stores must never contain the password.
    EXPECT_EQ(device.LogText().find("s3cret"), std::string::npos);
    EXPECT_EQ(device.LogText().find("zoe-of-lima"), std::string::npos);
    EXPECT_EQ(device.LogText().find("token-"), std::string::npos);
}

TEST_F(LoginManagerTest, ADeadDatabaseIsNoWrongPasswordAndCostsNoLogin) {
    login->UserLogin("zoe-of-lima", "s3cret");
    EXPECT_EQ(Outcome(), "user ");
    // A restart continues a remembered login through "resume". Status 503 says nothing about the
    // login itself, so the outcome is "noserver " and not "out expired ".
    database.Disturb("resume", {{.status = 503}});
    BeginAgain();
    login->AutoLogin();
    EXPECT_EQ(Outcome(), "noserver ") << "another login would take its place";

    // An empty list lifts the disturbance. The same remembered login works again, which shows that
    // the failure has not erased it.
    database.Disturb("resume", {});
    BeginAgain();
    login->AutoLogin();
    EXPECT_EQ(Outcome(), "user ");

    database.EndLogins();
    // The second start must report the expiry too, instead of quietly continuing as the program
    // itself.
    for (int start = 0; start < 2; start++) {
        BeginAgain();
        login->AutoLogin();
        EXPECT_EQ(Outcome(), "out expired ");
    }

    // An answer may arrive and still not come from the database, as with the sign-in page of a
    // hotel network. Without a token in it, this counts as no server and not as a wrong password.
    database.Disturb("login", {{.body = "<html>Welcome to our hotel</html>"}});
    login->UserLogin("zoe-of-lima", "s3cret");
    EXPECT_EQ(Outcome(), "noserver ");
    EXPECT_TRUE(device.Logged("no token"));
}

TEST_F(LoginManagerTest, ALoginIsNeverTakenToAnotherServer) {
    EditionDatabase other;
    login->UserLogin("zoe-of-lima", "s3cret");
    EXPECT_EQ(Outcome(), "user ");
    auto name = [](const std::string& address) {
        ServerSettings::ParseSettings(R"({"Settings": {"LoginServerUrl": ")" + address + "\"}}", false);
    };
    // An empty name means the address from the service settings, which Begin has set to this
    // database. Neither call changes the server, so the login stays and no event comes.
    name("");
    name(database.Address());
    device.Run(1);
    EXPECT_EQ(heard, "") << "it is the same one";

    // The address changes before the answer comes.
    login->Logoff();
    EXPECT_EQ(Outcome(), "out ");
    login->UserLogin("zoe-of-lima", "s3cret");
    // The request is already under way to the first server. Its answer must not log the user in
    // once another address holds.
    name(other.Address());
    EXPECT_EQ(Outcome(), "noserver ");
    EXPECT_FALSE(DatabaseClient::IsLoggedIn());

    name("");
    login->UserLogin("zoe-of-lima", "s3cret");
    EXPECT_EQ(Outcome(), "user ");
    name(other.Address());
    EXPECT_EQ(Outcome(), "out expired ") << "nobody becomes a guest without a word";
    // The second server sees a fresh login of the program. Its empty list of refusals shows that
    // no token from the first server was presented to it.
    login->ApplicationLogin();
    EXPECT_EQ(Outcome(), "app ");
    EXPECT_TRUE(other.Refusals().empty()) << "it got the token of the first one";

    // Without encryption, anybody on the way could read the password.
    name("http://192.0.2.1/");
    // The change of address alone already brings this outcome; the login after it brings the same
    // one again.
    EXPECT_EQ(Outcome(), "noserver ");
    login->UserLogin("zoe-of-lima", "s3cret");
    EXPECT_EQ(Outcome(), "noserver ");
    EXPECT_TRUE(device.Logged("must begin with https"));
}

TEST_F(LoginManagerTest, TheOlderServerHasFiveSecondsToNameTheDatabase) {
    Customization::Get().appSettings.serverUrl = database.Address("/older");
    login->AutoLogin();
    login->AutoLogin();
    // 4.5 seconds lie just inside the five that the older server has, so nothing may have happened
    // yet. Both calls share this wait and end in one "app ".
    device.Run(4.5);
    EXPECT_EQ(heard, "");
    EXPECT_EQ(Outcome(), "app ");
    device.Run(1);
    EXPECT_EQ(heard, "") << "there was one login";

    // A login by hand overtakes the waiting automatic one. Six seconds later the five are over,
    // and the automatic login must not have replaced the user.
    login->AutoLogin();
    login->UserLogin("zoe-of-lima", "s3cret");
    EXPECT_EQ(Outcome(), "user ");
    device.Run(6);
    EXPECT_TRUE(heard.empty() && LoginManager::userloggedIn) << "a viewer was faster";

    // The login only happens after the viewer has agreed that data are stored.
    PrivacySettings& privacy = Customization::Get().privacySettings;
    privacy.usePrivacyConsent = privacy.requireDataStorageConsent = true;
    login->AutoLogin();
    // Ten seconds are longer than the whole wait. If it ran before the consent, the login would
    // follow the consent at once; the 4.5 silent seconds below show that it starts with the
    // consent.
    device.Run(10);
    preferences.consentDataStorage.SetForThisRun(true);
    device.Run(4.5);
    EXPECT_EQ(heard, "");
    EXPECT_EQ(Outcome(), "user ");
}

} // namespace
} // namespace lumora
