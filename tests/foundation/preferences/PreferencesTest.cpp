#include "foundation/preferences/Preferences.h"

#include "engine/base/Texts.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/storage/ConsentFileStore.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {

class PreferencesTest : public testing::Test {
protected:
    AppSettings& settings = Customization::Get().appSettings;
    PreferencesOverride& overrides = Customization::Get().preferencesOverride;
    FreshDevice device;

    static PreferencesOverride::OverridePreference Entry(std::string name, std::string value, int number = 0) {
        PreferencesOverride::OverridePreference entry;
        entry.preferenceName = std::move(name);
        entry.preferenceValue = std::move(value);
        entry.overrideNumber = number;
        return entry;
    }
};

TEST_F(PreferencesTest, ShowWhatTheShownPanoramaWantsAndTellWhoeverFollows) {
    Preferences::Init();
    auto& compass = preferences.showCompass;
    compass.SetForThisRun(true);
    std::string heard;
    compass.Follow(Object::Create("Follower"), [&](bool on) { heard += on ? "on " : "off "; });
    compass.SetFor(Scope::Pano, false);
    EXPECT_FALSE(compass.Get());
    EXPECT_TRUE(compass.Chosen());
    compass.SetFor(Scope::Session, true);
    EventManager::onResetPanorama();
    EXPECT_TRUE(compass.Get());
    compass.Set(true);
    Preferences::OnSessionEnd(); // nothing that shows through changes
    EXPECT_EQ(heard, "on off off on on ");
}

TEST_F(PreferencesTest, AreKnownToFilesByNameAndText) {
    struct {
        const char *name, *text, *taken;
    } cases[] = {{"bGazeMode", "TRUE", "1"},    {"bGazeMode", "yes", "0"},    {"iServerPort", "abc", "0"},
                 {"iServerPort", "-7", "-7"},   {"fSwipeAngle", "2.0", "2"},  {"fSwipeAngle", "x", "0"},
                 {"fGlobalVolume", "1.5", "1"}, {"sStartMenu", " x ", " x "}, {"sOwn", "x", "x"}};
    for (auto& [name, text, taken] : cases) {
        Preferences::FindOrAdd(name)->SetText(text);
        EXPECT_EQ(Preferences::Find(name)->Text(), taken) << name << " from " << text;
    }
    EXPECT_FALSE(Preferences::FindOrAdd("xOwn"));
    EXPECT_TRUE(device.Logged("Setting does not exist: xOwn"));
}

TEST_F(PreferencesTest, OutliveARestartUnlessTheyAreTheEditionsAlone) {
    Preferences::Init();
    preferences.gazeTimer.Set(1.5f);
    preferences.allowHands.Set(true);
    preferences.gazeMode.SetForThisRun(true);
    preferences.enableGallery.Set(false);
    EXPECT_FALSE(settings.menuEnabled);
    KeyValueStore::Get().SetFloat("fHotspotDistance", 7); // older versions also stored what nobody had chosen

    device.Restart();
    settings.skinScale = 3;
    settings.hotspotTargetDistance = 8;
    Preferences::Init();
    EXPECT_EQ(preferences.gazeTimer.Get(), 1.5f);
    EXPECT_EQ(preferences.gazeDistance.Get(), 10);
    EXPECT_EQ(preferences.skinScale.Get(), 3) << "a newer edition decides until the user does";
    EXPECT_EQ(preferences.hotspotDistance.Get(), 7);
    EXPECT_FALSE(preferences.allowHands.Get());
    EXPECT_FALSE(preferences.gazeMode.Get());
    EXPECT_FALSE(preferences.enableGallery.Get());
    Preferences::Init();
    EXPECT_EQ(preferences.gazeTimer.Get(), 1.5f);
}

TEST_F(PreferencesTest, KeepPasswordsOutOfStoreAndLog) {
    overrides.overrideCustomPreferences = {Entry("sLoginPassword", "open sesame", 1)};
    Preferences::Init();
    device.Restart();
    Preferences::Init();
    EXPECT_EQ(preferences.loginPassword.Get(), "open sesame");
    EXPECT_FALSE(KeyValueStore::Get().Has("sLoginPassword"));
    EXPECT_FALSE(device.Logged("sesame"));
}

TEST_F(PreferencesTest, TakeTheEditionsOverridesInTheirOrder) {
    auto start = [&](std::vector<PreferencesOverride::OverridePreference> numbered) {
        device.Restart();
        overrides.customPreferences = {Entry("sUserName", "always")};
        overrides.overrideCustomPreferences = std::move(numbered);
        overrides.forceCustomPreferences = {Entry("sUserEmail", "forced")};
        Preferences::Init();
    };
    start({Entry("sUserField1", "one", 1), Entry("sUserField1", "again", 1), Entry("sUserField2", "never")});
    EXPECT_EQ(preferences.userField1.Get(), "one");
    EXPECT_EQ(preferences.userField2.Get(), "");
    EXPECT_TRUE(device.Logged("Make sure numbers are different"));
    for (auto* each : {&preferences.userName, &preferences.userEmail, &preferences.userField1}) each->Set("user");

    start({Entry("sUserField1", "one", 1), Entry("sUserField3", "three", 3), Entry("sUserField2", "late", 2)});
    EXPECT_EQ(preferences.userName.Get(), "always");
    EXPECT_EQ(preferences.userEmail.Get(), "forced");
    EXPECT_EQ(preferences.userField1.Get(), "user");
    EXPECT_EQ(preferences.userField3.Get(), "three");
    EXPECT_EQ(preferences.userField2.Get(), "");

    device.Restart();
    Preferences::Init();
    EXPECT_EQ(preferences.userEmail.Get(), "user") << "a newer edition no longer forces it";
}

TEST_F(PreferencesTest, KeepWhatUsersHaveMadeOfTheEditionsOwn) {
    for (auto* expected : {"edition's", "user's", "user's"}) {
        device.Restart();
        overrides.overrideCustomPreferences = {Entry("sOwn", "edition's", 1)};
        Preferences::Init();
        AnyPreference* own = Preferences::Find("sOwn");
        ASSERT_TRUE(own) << "known in its first run only";
        EXPECT_EQ(own->Text(), expected);
        own->SetText("user's");
    }
}

TEST_F(PreferencesTest, TakeTheDevicesSettingsFileForOneRun) {
    WriteFile(Folders::Data() / "vr-settings.xml",
              "\xEF\xBB\xBF <menu><settings><startupoverrides>\n"
              "<setting name=\"bGazeMode\"\n value=\"1\"/><setting name=\"sNew\" value=\"x\"/>"
              "<setting name=\"sStartMenu\" value=\"\"/></startupoverrides></settings></menu>");
    Preferences::Init();
    EXPECT_TRUE(preferences.gazeMode.Get());
    EXPECT_TRUE(device.Logged("Setting does not exist: sNew"));
    EXPECT_EQ(preferences.startMenu.Get(), "Featured");

    WriteFile(Folders::Data() / "vr-settings.xml", "<settings><startupoverrides>");
    device.Restart();
    Preferences::Init();
    EXPECT_FALSE(preferences.gazeMode.Get());
    EXPECT_TRUE(device.Logged("Error parsing vr-settings.xml: line 1"));
}

TEST_F(PreferencesTest, ForgetAGazeModeThatNobodyHasChosenForTheNextRun) {
    auto next = [&] {
        device.Restart();
        LumoraConfig::Get().buildForBrand = XRDeviceBrand::Standalone;
        Preferences::Init();
        return preferences.gazeMode.Get();
    };
    preferences.gazeMode.Set(true);
    WriteFile(Folders::Data() / "vr-settings.xml",
              "<settings><startupoverrides><setting name=\"bGazeMode\" value=\"1\"/></startupoverrides></settings>");
    EXPECT_TRUE(next()) << "whoever has set up the device wants it";
    std::filesystem::remove(Folders::Data() / "vr-settings.xml");
    EXPECT_FALSE(next()) << "a key or a tour has switched it on";
    overrides.overrideCustomPreferences = {Entry("bGazeMode", "1", 1)};
    Preferences::Init();
    EXPECT_TRUE(preferences.gazeMode.Get() && next()) << "the edition wants it once, and nobody has switched it off";
}

TEST_F(PreferencesTest, KeepTheConsentWhenANewEditionChangesItsNameOrItsFolderForTours) {
    auto startIn = [&](const char* folder, int policyVersion = 1, const char* appName = "Museum") {
        device.Restart();
        AppInfo::appName = appName;
        Customization::Get().privacySettings.usePrivacyConsent = true;
        Customization::Get().privacySettings.policyVersion = policyVersion;
        StorageManager::appStatePath = (Folders::Data() / folder / "").string();
        std::filesystem::create_directories(StorageManager::appStatePath);
        Preferences::Init();
        return preferences.consentDataStorage.Get();
    };
    EXPECT_FALSE(startIn("A"));
    EXPECT_TRUE(ConsentFileStore::Save(true, 1));
    EXPECT_TRUE(startIn("B"));
    EXPECT_FALSE(startIn("C", 2)) << "nobody has seen the new policy";
    EXPECT_TRUE(startIn("B", 1, "Harbour museum"));
    device.clock->SetWall(device.clock->Wall() - std::chrono::hours(48)); // somebody sets the clock back
    std::string agreed = KeyValueStore::Get().GetText("UnsavedConsent").value();
    EXPECT_TRUE(ConsentFileStore::Save(false, 1));
    EXPECT_FALSE(startIn("A")) << "the older file there says yes";
    KeyValueStore::Get().SetText("UnsavedConsent", agreed); // as where only the folder for tours can be written
    EXPECT_FALSE(startIn("A")) << "the older store says yes";
    EXPECT_EQ(ConsentFileStore::TryLoad()->appName, "Museum") << "the server knows the device by it";
    AppInfo::appName.clear();
}

TEST_F(PreferencesTest, TakeTheConsentAsEarlierVersionsHaveLeftIt) {
    struct {
        std::optional<int> inStore;
        std::optional<bool> inFile;
        bool holds;
        /// Could not be written to the file, whose older decision has a later time from a clock that was wrong.
        std::optional<bool> unsaved = {};
    } cases[] = {{1, true, true},   {1, {}, false},          {0, true, false},      {{}, true, true},
                 {1, false, false}, {0, true, false, false}, {1, false, true, true}};
    for (auto& [inStore, inFile, holds, unsaved] : cases) {
        device.Restart();
        KeyValueStore::Get().RemoveAll("");
        std::filesystem::remove(Folders::Data() / "consent.json");
        if (inStore) KeyValueStore::Get().SetInteger("bConsentDataStorage", *inStore);
        auto record = [](bool granted, int year) {
            return fmt::format(
                R"({{"granted": {}, "policyVersion": 1, "timestampUtc": "{}-01-01T00:00:00.0000000Z", "edition": ""}})",
                granted, year);
        };
        if (inFile) WriteFile(Folders::Data() / "consent.json", record(*inFile, 2030));
        if (unsaved) KeyValueStore::Get().SetText("UnsavedConsent", record(*unsaved, 2025));
        Customization::Get().privacySettings.usePrivacyConsent = true;
        for (int start = 0; start < 2; start++) {
            Preferences::Init();
            EXPECT_EQ(preferences.consentDataStorage.Get(), holds) << inStore.value_or(-1) << inFile.value_or(false);
        }
    }
}

TEST_F(PreferencesTest, LeaveOutWhatTheyCannotRead) {
    WriteFile(
        Folders::Data() / "vr-settings.xml",
        R"(<settings><startupoverrides><setting name="fSwipeAngle" value="wide"/></startupoverrides></settings>)");
    overrides.customPreferences = {Entry("fInactivityTime", "0,1")};
    overrides.forceCustomPreferences = {Entry("iServerPort", "two")};
    overrides.overrideCustomPreferences = {Entry("bHideSettings", "on", 1)};
    Preferences::Init();
    EXPECT_EQ(preferences.inactivityTime.Get(), 5);
    EXPECT_EQ(preferences.serverPort.Get(), 7777);
    EXPECT_EQ(preferences.swipeAngle.Get(), 30);
    overrides.overrideCustomPreferences = {Entry("bHideSettings", "1", 1)};
    Preferences::Init();
    EXPECT_TRUE(preferences.hideSettings.Get()) << "the number was not used up";
    for (auto* told : {"fInactivityTime: \"0,1\"", "iServerPort: \"two\"", "bHideSettings: \"on\"", "\"wide\""})
        EXPECT_TRUE(device.Logged(told)) << told;
}

TEST_F(PreferencesTest, StartWithTheTourOfTheirKindOfDevice) {
    auto entry = [](XRDeviceBrand brand, std::string address) {
        AppSettings::AutoStartAddressEntry entry;
        entry.brand = brand;
        entry.address = std::move(address);
        return entry;
    };
    settings.autoStartAddress = "plain";
    Preferences::Init();
    EXPECT_EQ(preferences.autoStartAddress.Get(), "plain");

    settings.autoStartAddressList = {entry(XRDeviceBrand::All, "all"), entry(XRDeviceBrand::Pico, "pico")};
    LumoraConfig::Get().buildForBrand = XRDeviceBrand::Quest;
    EXPECT_EQ(Preferences::GetAutoStartAddress("plain"), "all");
    LumoraConfig::Get().buildForBrand = XRDeviceBrand::Pico;
    EXPECT_EQ(Preferences::GetAutoStartAddress("plain"), "pico");

    preferences.autoStartAddress.Set("");
    Preferences::Init();
    EXPECT_EQ(preferences.autoStartAddress.Get(), "pico");
}

TEST_F(PreferencesTest, RememberTheConsentToTheCurrentPolicy) {
    auto consentAtStart = [&](int policyVersion, bool isNewlyInstalled = true) {
        if (isNewlyInstalled) KeyValueStore::Get().RemoveAll("");
        device.Restart();
        Customization::Get().privacySettings.usePrivacyConsent = true;
        Customization::Get().privacySettings.policyVersion = policyVersion;
        Preferences::Init();
        return preferences.consentDataStorage.Get();
    };
    EXPECT_TRUE(ConsentFileStore::Save(true, 2));
    EXPECT_TRUE(consentAtStart(2));
    EXPECT_TRUE(consentAtStart(1));
    EXPECT_FALSE(consentAtStart(3));

    // If a withdrawal of the consent can't be written, it still overrides the consent in the file.
    KeyValueStore::Get();
    StorageManager::appStatePath = (Folders::Data() / "consent.json" / "").string();
    EXPECT_FALSE(ConsentFileStore::Save(false, 2));
    EXPECT_TRUE(device.Logged("Could not write consent"));
    StorageManager::appStatePath.clear();
    EXPECT_FALSE(consentAtStart(2, false));
    EXPECT_FALSE(consentAtStart(2)) << "the file has followed";
    EXPECT_TRUE(ConsentFileStore::Save(true, 2));
    EXPECT_TRUE(consentAtStart(2));

    // What another edition was told says nothing about this one, and both keep their answers.
    WriteFile(Folders::Data() / "consent.json", R"({"granted": true, "policyVersion": 2, "edition": "other"})");
    EXPECT_FALSE(consentAtStart(2));
    EXPECT_TRUE(ConsentFileStore::Save(true, 2));
    EXPECT_TRUE(consentAtStart(2));
    EXPECT_NE(ReadFile(Folders::Data() / "consent.json")->find("\"edition\":\"other\""), std::string::npos);

    // Copied along with the tours, it says nothing to another device.
    std::string here = ReadFile(Folders::Data() / "consent.json").value(), mark = "\"device\":\"";
    WriteFile(Folders::Data() / "consent.json", Replace(here, mark, mark + "0"));
    EXPECT_FALSE(consentAtStart(2));
    EXPECT_TRUE(ConsentFileStore::Save(false, 2));
    EXPECT_FALSE(consentAtStart(2));
    EXPECT_NE(ReadFile(Folders::Data() / "consent.json")->find(mark + "0"), std::string::npos) << "they may share it";
    WriteFile(Folders::Data() / "consent.json", R"({"granted": true, "policyVersion": 2, "edition": ""})");
    EXPECT_TRUE(consentAtStart(2)) << "earlier versions noted no device";
    here = ReadFile(Folders::Data() / "consent.json").value();
    WriteFile(Folders::Data() / "consent.json", Replace(here, mark, mark + "0"));
    EXPECT_FALSE(consentAtStart(2)) << "from then on, it is this device's";

    WriteFile(Folders::Data() / "consent.json", "{");
    EXPECT_FALSE(consentAtStart(2));
    EXPECT_TRUE(device.Logged("Could not read consent"));
}

TEST(PrivacySettings, RecordADecisionForTheServer) {
    FreshDevice device;
    AppInfo::appName = "Lumora";
    AppInfo::userDeviceSerial = "7";
    Json record = Customization::Get().privacySettings.PolicyConsent("privacy_policy", 3, true);
    EXPECT_EQ(record["unique_id"], "7be44cf859ca70a317b5b632ad6612537fc52fe47d1c4dac48c2a90721ebc20c");
    EXPECT_EQ(record["user_timestamp_utc"], "2026-01-01 00:00:00");
    EXPECT_EQ(record["policy_version"], 3);
    EXPECT_EQ(record["consent_value"], true);
    AppInfo::appName = AppInfo::userDeviceSerial = "";
}

TEST(ServerSettings, ReplaceTheEditionsTableUntilTheyAreTakenBack) {
    FreshDevice device;
    std::string authored = R"({"Settings": {"DemoUrl": "own"}})";
    int heard = 0;
    auto start = [&] {
        device.Restart();
        Customization::Get().appSettings.serverSettings = authored;
        Preferences::Init();
        ServerSettings::LoadSettingsFromPrefs();
    };
    auto demo = [] { return ServerSettings::Settings["DemoUrl"]; };
    start();
    EXPECT_EQ(demo(), "own");
    EXPECT_EQ(preferences.serverJSON.Get(), "") << "a newer edition can change it";

    auto listening = ServerSettings::onSettingsParsed.Add([&](auto&) { heard++; });
    ServerSettings::ParseSettings(R"({"Settings": {"DemoUrl": "server", "Limit": 5}})", true);
    EXPECT_EQ(ServerSettings::Settings["Limit"], "5");
    for (auto ignored : {"{", "{}", "[]", R"({"Settings": null})"}) ServerSettings::ParseSettings(ignored, true);
    EXPECT_TRUE(device.Logged("Failed to parse settings"));
    EXPECT_EQ(heard, 1);
    start();
    EXPECT_EQ(demo(), "server");
    ServerSettings::ParseSettings("", true);
    EXPECT_EQ(demo(), "own");

    Customization::Get().appSettings.serverSettings.clear();
    ServerSettings::ParseSettings("", true);
    EXPECT_TRUE(ServerSettings::Settings.Empty());
}

TEST(LumoraConfig, ANewVersionForgetsTheSplashMessage) {
    FreshDevice device;
    auto& store = KeyValueStore::Get();
    auto run = [&](const char* version) {
        AppInfo::appVersion = version;
        store.SetText("SplashMessage", "x");
        LumoraConfig::CheckWhichRun();
        return store.Has("SplashMessage");
    };
    EXPECT_FALSE(run("1.0"));
    store.SetText("UserName", "Ada");
    EXPECT_TRUE(run("1.0"));
    EXPECT_FALSE(run("1.1"));
    store.Remove("Version");
    EXPECT_FALSE(run("1.1"));
    EXPECT_EQ(store.GetInteger("RunCounter"), 4);
    AppInfo::appVersion.clear();
}

} // namespace lumora
