#include "foundation/preferences/Preferences.h"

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

TEST_F(PreferencesTest, ShowTheMostSpecificLayerAndTellWhoeverListens) {
    Preferences::Init();
    std::string heard;
    auto listening = Preferences::RegisterEvent(
        "global", "bUseHands",
        [&](const std::string& layer, const std::string& key, const std::string& value) {
            heard += layer + value + (Preferences::GetString(layer, key) == value ? " " : "? ");
        },
        true);
    EXPECT_TRUE(Preferences::GetBool("pano", "bUseHands"));
    Preferences::SetBool("pano", "bUseHands", false);
    EXPECT_FALSE(Preferences::GetBool("pano", "bUseHands"));
    EXPECT_TRUE(Preferences::GetBool("tour", "bUseHands"));
    Preferences::SetBool("session", "bUseHands", true);
    EventManager::onResetPanorama();
    EXPECT_TRUE(Preferences::GetBool("pano", "bUseHands"));
    Preferences::SetBool("global", "bUseHands", true);
    Preferences::ResetPrefs("session"); // no visible value changes
    EXPECT_EQ(heard, "global1 pano0 session1 tour1 global1 ");

    EXPECT_EQ(Preferences::GetString("menu", "bUseHands"), "");
    EXPECT_EQ(Preferences::GetInt("global", "iNoSuchKey"), 0);
    EXPECT_TRUE(device.Logged("Unknown dictionary: menu"));
    EXPECT_TRUE(device.Logged("iNoSuchKey not found in global"));
}

TEST_F(PreferencesTest, AreReadFromTextByTheirFirstLetter) {
    struct {
        const char *key, *text, *stored;
    } cases[] = {{"bA", "TRUE", "1"}, {"bA", "yes", "0"}, {"iA", "abc", "0"},  {"iA", "-7", "-7"},
                 {"fA", "2.0", "2"},  {"fA", "x", "0"},   {"sA", " x ", " x "}};
    for (auto& [key, text, stored] : cases) {
        Preferences::SetValue("tour", key, text);
        EXPECT_EQ(Preferences::GetString("tour", key), stored) << key << " from " << text;
    }
    Preferences::SetValue("tour", "xA", "1");
    EXPECT_FALSE(Preferences::Has("tour", "xA"));
}

TEST_F(PreferencesTest, OutliveARestartUnlessTheyAreTheEditionsAlone) {
    Preferences::Init();
    Preferences::SetFloat("global", "fGazeTimer", 1.5f, true);
    Preferences::SetBool("global", "bAllowHands", true, true);
    Preferences::SetBool("global", "bGazeMode", true, false);
    Preferences::SetBool("global", "bEnableGallery", false, true);
    EXPECT_FALSE(settings.menuEnabled);

    device.Restart();
    settings.skinScale = 3; // the default of a new version only affects new users
    Preferences::Init();
    EXPECT_EQ(Preferences::GetString("fGazeTimer"), "1.5");
    EXPECT_EQ(Preferences::GetString("fGazeDistance"), "10");
    EXPECT_EQ(Preferences::GetFloat("fSkinScale"), 1);
    EXPECT_FALSE(Preferences::GetBool("bAllowHands"));
    EXPECT_FALSE(Preferences::GetBool("bGazeMode"));
    EXPECT_FALSE(Preferences::GetBool("bEnableGallery"));
    Preferences::ResetPrefs("global");
    EXPECT_EQ(Preferences::GetString("fGazeTimer"), "1.5");
}

TEST_F(PreferencesTest, KeepPasswordsOutOfStoreAndLog) {
    overrides.customPreferences = {Entry("sLoginPassword", "open sesame")};
    Preferences::Init();
    Preferences::SetString("tour", "sLoginPassword", "other");
    Preferences::ResetPrefs("tour");
    device.Restart();
    Preferences::Init();
    EXPECT_EQ(Preferences::GetString("sLoginPassword"), "open sesame");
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
    EXPECT_EQ(Preferences::GetString("sUserField1"), "one");
    EXPECT_EQ(Preferences::GetString("sUserField2"), "");
    EXPECT_TRUE(device.Logged("Make sure numbers are different"));
    for (auto key : {"sUserName", "sUserEmail", "sUserField1"}) Preferences::SetString("global", key, "user", true);

    start({Entry("sUserField1", "one", 1), Entry("sUserField3", "three", 3), Entry("sUserField2", "late", 2)});
    EXPECT_EQ(Preferences::GetString("sUserName"), "always");
    EXPECT_EQ(Preferences::GetString("sUserEmail"), "forced");
    EXPECT_EQ(Preferences::GetString("sUserField1"), "user");
    EXPECT_EQ(Preferences::GetString("sUserField3"), "three");
    EXPECT_EQ(Preferences::GetString("sUserField2"), "");
}

TEST_F(PreferencesTest, TakeTheDevicesSettingsFileForOneRun) {
    WriteFile(Folders::Data() / "vr-settings.xml",
              "\xEF\xBB\xBF <menu><settings><startupoverrides>\n"
              "<setting name=\"bGazeMode\"\n value=\"1\"/><setting name=\"sNew\" value=\"x\"/>"
              "<setting name=\"sStartMenu\" value=\"\"/></startupoverrides></settings></menu>");
    Preferences::Init();
    EXPECT_TRUE(Preferences::GetBool("bGazeMode"));
    EXPECT_FALSE(Preferences::Has("global", "sNew"));
    EXPECT_TRUE(device.Logged("Setting does not exist: sNew"));
    EXPECT_EQ(Preferences::GetString("sStartMenu"), "Featured");

    WriteFile(Folders::Data() / "vr-settings.xml", "<settings><startupoverrides>");
    device.Restart();
    Preferences::Init();
    EXPECT_FALSE(Preferences::GetBool("bGazeMode"));
    EXPECT_TRUE(device.Logged("Error parsing vr-settings.xml: line 1"));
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
    EXPECT_EQ(Preferences::GetString("sAutoStartAddress"), "plain");

    settings.autoStartAddressList = {entry(XRDeviceBrand::All, "all"), entry(XRDeviceBrand::Pico, "pico")};
    LumoraConfig::Get().buildForBrand = XRDeviceBrand::Quest;
    EXPECT_EQ(Preferences::GetAutoStartAddress("plain"), "all");
    LumoraConfig::Get().buildForBrand = XRDeviceBrand::Pico;
    EXPECT_EQ(Preferences::GetAutoStartAddress("plain"), "pico");

    Preferences::SetString("global", "sAutoStartAddress", "", true);
    Preferences::ResetPrefs("global");
    EXPECT_EQ(Preferences::GetString("sAutoStartAddress"), "pico");
}

TEST_F(PreferencesTest, RememberTheConsentToTheCurrentPolicy) {
    auto consentAtStart = [&](int policyVersion) {
        KeyValueStore::Get().SetInteger("bConsentDataStorage", 0); // as after a new installation
        device.Restart();
        Customization::Get().privacySettings.policyVersion = policyVersion;
        Preferences::Init();
        return Preferences::GetBool("bConsentDataStorage");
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
    EXPECT_FALSE(consentAtStart(2));
    EXPECT_TRUE(ConsentFileStore::Save(true, 2));
    EXPECT_TRUE(consentAtStart(2));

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
    EXPECT_EQ(Preferences::GetString("sServerJSON"), authored);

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
