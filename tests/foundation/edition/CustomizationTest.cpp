/*
 * Writes small editions as JSON into a fresh device's folder, loads them and checks the resulting
 * settings and the log. Values can come from the edition, the one it is based on, a file of
 * secrets, the environment and the command line, and the tests settle which of them wins. They
 * also settle which mistakes are only logged and which make Load fail. Customization and
 * LumoraConfig are reached through Get(), so each Load works on shared state, and
 * Preferences::Init has to follow it where user preferences are read.
 */
#include "foundation/edition/Customization.h"

#include "engine/ui/Widgets.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/ports/AppInfo.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {

/// Loads an edition "test" from texts.
class EditionTest : public testing::Test {
protected:
    // Members are constructed before this body runs, so the device's folder is already there.
    EditionTest() { Folders::SetAssets(device.folder / "assets"); }

    // Replaces the edition's file and loads it at once. Overrides are written as on the command
    // line, "name=value" or just "name". False means that the app must not start with this
    // edition.
    bool Load(std::string_view edition, const std::vector<std::string>& overrides = {}) {
        WriteFile(Folders::Assets() / "editions/test/edition.json", edition);
        return Customization::Get().Load("test", overrides);
    }

    FreshDevice device;
};

TEST_F(EditionTest, SetsWhatItNamesAndKeepsTheRest) {
    ASSERT_TRUE(Load(R"({
        "AppSettings": {"startFOV": 75.5, "screenScaleTablet": [640, 480], "menuFillOrder": [2, 1],
                        "startTourType": "Online",
                        "autoStartAddressList": [{"brand": "Pico", "address": "p"}, {"address": "a"}]},
        "ColorSettings": {"mainColor": "#FF800080", "dialogButtons": {"normal": "#00FF00", "multiplier": 1}}
    })"));
    auto& edition = Customization::Get();
    EXPECT_EQ(edition.appSettings.startFOV, 75.5f);
    EXPECT_EQ(edition.appSettings.screenScaleTablet, glm::vec2(640, 480));
    EXPECT_EQ(edition.appSettings.menuFillOrder, (std::vector{2, 1}));
    EXPECT_EQ(edition.appSettings.startTourType, TourType::Online);
    EXPECT_EQ(edition.appSettings.autoStartAddressList.at(0).brand, XRDeviceBrand::Pico);
    // The second entry names no brand and so gets the default, All.
    EXPECT_EQ(edition.appSettings.autoStartAddressList.at(1).brand, XRDeviceBrand::All);
    // The digits are red, green, blue and alpha: FF is 1, 80 is 128 / 255 and 00 is 0.
    EXPECT_EQ(edition.colorSettings.mainColor, Colour(1, 128 / 255.f, 0, 128 / 255.f));
    StateColours buttons = edition.colorSettings.dialogButtons;
    EXPECT_EQ(buttons.normal, Colour(0, 1, 0, 1));
    // Inside a group, too, only what is named changes; highlighted keeps its default.
    EXPECT_EQ(buttons.highlighted, Colour(255, 128, 0, 1));
    EXPECT_EQ(buttons.multiplier, 1);
    EXPECT_EQ(edition.appSettings.webServerPort, 8081);
}

TEST_F(EditionTest, NamesEachMistakeWithItsLineAndTakesTheRest) {
    EXPECT_TRUE(Load(R"({
  "AppSettings": {
    "startFov": 75,
    "appName": "startFOV", "appName": "startFOV",
    "startFOV": "wide",
    "webServerPort": 80.5,
    "startTourType": "Moon",
    "autoStartAddressList": [{"adress": "a"}]
  },
  "ColorSettings": {"mainColor": "#FF80"},
  "AppSetings": {}, "baseOn": "lumora"
})"));
    for (auto expected : {":3: AppSettings.startFov is unknown", ":4: AppSettings.appName stands again",
                          "baseOn is unknown: is basedOn meant?", ":5: AppSettings.startFOV takes a value like 60",
                          ":6: AppSettings.webServerPort", ":7: AppSettings.startTourType",
                          ":8: AppSettings.autoStartAddressList[0].adress is unknown",
                          ":10: ColorSettings.mainColor takes a value like \"#00FFFF\"",
                          ":11: AppSetings is unknown: is AppSettings meant?"})
        EXPECT_TRUE(device.Logged(expected)) << expected;
    // A name that stands twice still sets its value, while "wide" is no number and leaves startFOV
    // at its default of 60.
    EXPECT_EQ(Customization::Get().appSettings.appName, "startFOV");
    EXPECT_EQ(Customization::Get().appSettings.startFOV, 60);
}

TEST_F(EditionTest, DoesNotStartWithMistakesThatCouldHarmSomebody) {
    // Unlike the slips in the test before, these make Load fail. A misspelt privacy setting would
    // otherwise leave its default in force without the edition's maker knowing, and a secret does
    // not belong in the edition's file.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"AppSettings": {"apiKey": "0123"}})", "AppSettings.apiKey is a secret"},
        {R"({"PrivacySettings": {"allowErrorLoging": false}})", "PrivacySettings.allowErrorLoging is unknown"},
        {R"({"PrivacySetings": {"allowErrorLogging": false}})", "PrivacySetings is unknown"},
        {R"({"PrivacySettings": {"usePrivacyConsent": true}, "PrivacySettings": {}})", "PrivacySettings stands again"},
    };
    for (auto& [edition, expected] : cases) {
        EXPECT_FALSE(Load(edition));
        EXPECT_TRUE(device.Logged(expected)) << expected;
    }
    // The message names the setting but must not repeat the secret's value.
    EXPECT_FALSE(device.Logged("0123"));
    EXPECT_TRUE(Customization::Get().appSettings.apiKey.empty());

    EXPECT_FALSE(Load("{\n\"AppSettings\": {,}}"));
    EXPECT_TRUE(device.Logged("line 2"));
    EXPECT_FALSE(Customization::Get().Load("missing"));
    EXPECT_TRUE(device.Logged("There is no edition \"missing\", only"));
    // The base is looked up like any edition, and the message says which entry asked for it.
    EXPECT_FALSE(Load(R"({"basedOn": "tset"})"));
    EXPECT_TRUE(device.Logged("edition.json: basedOn: There is no edition \"tset\""));
}

TEST_F(EditionTest, TakesSecretsFromTheirOwnFileOrTheEnvironment) {
    std::string secrets = R"({"AppSettings": {"apiKey": "key", "encKey": "file", "projectCode": "own"}})";
    Path secretsFile = Folders::Data() / "editions/test/secrets.json";
    ASSERT_TRUE(WriteFile(secretsFile, secrets));
    std::filesystem::permissions(secretsFile, std::filesystem::perms(0600));
    // The variable is named LUMORA_ and the setting in capitals, and it wins over the file. It
    // belongs to the whole process, so it is removed right after loading to keep it out of other
    // tests.
    setenv("LUMORA_ENCKEY", "environment", 1);
    EXPECT_TRUE(Load("{}"));
    unsetenv("LUMORA_ENCKEY");
    EXPECT_EQ(Customization::Get().appSettings.apiKey, "key");
    EXPECT_EQ(Customization::Get().appSettings.encKey, "environment");
    EXPECT_EQ(Customization::Get().appSettings.projectCode, "own") << "what is no secret elsewhere may be one here";

    // 0640 lets the group read the file, which is enough to refuse it. The key from the first Load
    // must not linger after that either.
    std::filesystem::permissions(secretsFile, std::filesystem::perms(0640));
    EXPECT_FALSE(Load("{}"));
    EXPECT_TRUE(device.Logged("other users could read it"));
    EXPECT_TRUE(Customization::Get().appSettings.apiKey.empty());
}

TEST_F(EditionTest, LetsTheCommandLineChangeTheBuildConfiguration) {
    std::string edition = R"({"LumoraConfig": {"viewerMode": "Player", "buildForBrand": "Quest"},
                              "AppSettings": {"appName": "Tours", "appNameServer": "Station"}})";
    // A name without a section belongs to LumoraConfig, a name without a value means true, and
    // choices such as "server" are matched whatever their case. What is not overridden, here the
    // brand, stays as the edition has it.
    EXPECT_TRUE(Load(edition, {"viewerMode=server", "useDebugX", "globalVersion=2.0"}));
    EXPECT_EQ(LumoraConfig::Get().viewerMode, ViewerMode::Server);
    EXPECT_EQ(LumoraConfig::Get().buildForBrand, XRDeviceBrand::Quest);
    EXPECT_TRUE(LumoraConfig::Get().useDebugX);
    EXPECT_EQ(LumoraConfig::Get().globalVersion, "2.0");
    // The overridden mode already counts when the name is chosen: a server takes appNameServer.
    EXPECT_EQ(AppInfo::appName, "Station");

    // An unknown name in the edition is only logged, but on the command line it makes Load fail.
    EXPECT_FALSE(Load(edition, {"viewerMood=Server"}));
    EXPECT_TRUE(device.Logged("command line: LumoraConfig.viewerMood is unknown"));
}

TEST_F(EditionTest, TheCommandLineHoldsForOneRunWhateverTheUserHasChosen) {
    // Plays one run of the app. Preferences come last because their defaults are taken from the
    // loaded edition.
    auto start = [&](const std::vector<std::string>& overrides) {
        device.Restart();
        EXPECT_TRUE(Load(R"({"AppSettings": {"useTilt": false, "skinScale": 2}})", overrides));
        Preferences::Init();
    };
    start({"AppSettings.useTilt", "AppSettings.skinScale=3"});
    EXPECT_TRUE(preferences.useTilt.Get());
    // The overrides of the run before have left no trace, so the edition's values are back.
    start({});
    EXPECT_FALSE(preferences.useTilt.Get());
    EXPECT_EQ(preferences.skinScale.Get(), 2);
    preferences.useTilt.Set(true);
    preferences.skinScale.Set(4);
    // The override beats the user's choice of true for this run, while skinScale, not overridden,
    // keeps the user's 4.
    start({"AppSettings.useTilt=false"});
    EXPECT_FALSE(preferences.useTilt.Get());
    EXPECT_EQ(preferences.skinScale.Get(), 4);
    start({});
    // The user's own choice returns, so the override cannot have been stored over it.
    EXPECT_TRUE(preferences.useTilt.Get());
}

TEST_F(EditionTest, StandsOnTheOneItIsBasedOn) {
    WriteFile(Folders::Assets() / "editions/base/edition.json",
              R"({"AppSettings": {"appName": "Base", "startFOV": 75}, "ColorSettings": {"mainColor": "#FF0000"}})");
    // Empty files will do, as only the paths are compared. The own folder is searched before the
    // base's, so sign.svg, which is in both, comes from test.
    for (Path file : {"base/logo.svg", "base/sign.svg", "test/sign.svg"})
        WriteFile(Folders::Assets() / "editions" / file, "");
    ASSERT_TRUE(Load(R"({"basedOn": "base", "AppSettings": {"appName": "Own"}})"));
    EXPECT_EQ(AppInfo::appName, "Own");
    EXPECT_EQ(Customization::Get().appSettings.startFOV, 75);
    EXPECT_EQ(Customization::Get().colorSettings.mainColor, Colour(1, 0, 0, 1));
    EXPECT_EQ(Customization::Get().File("logo.svg"), Folders::Assets() / "editions/base/logo.svg");
    EXPECT_EQ(Customization::Get().File("sign.svg"), Folders::Assets() / "editions/test/sign.svg");
    // A file that is no font is logged and does not stop the start.
    EXPECT_TRUE(Load(R"({"basedOn": "base", "AppFonts": {"fontFiles": ["logo.svg"]}})"));
    EXPECT_TRUE(device.Logged("AppFonts.fontFiles: "));
    EXPECT_TRUE(Load(R"({"AppFonts": {"fontAsset": "noto sans", "defaultFont": "serif", "boldFont": "Notto Sans"}})"));
    // Font names are looked up here and not in Load, which is why the misspelt one is reported
    // only now.
    FontReplacer::Init();
    EXPECT_TRUE(device.Logged("AppFonts.boldFont: there is no font \"Notto Sans\""));
    // The key is recognised in spite of its small "o", and an edition based on itself can never be
    // resolved, so Load fails.
    EXPECT_FALSE(Load(R"({"basedon": "test"})"));
    EXPECT_TRUE(device.Logged("in a circle"));
}

TEST_F(EditionTest, AddsToWhatItsBaseSetsForUsers) {
    auto edition = [](std::string_view base, const char* list, std::string_view entries) {
        // Doubled braces are fmt's way to write single ones, so this gives {"basedOn": "base",
        // "PreferencesOverride": {"customPreferences": [...]}}.
        return fmt::format(R"({{"basedOn": "{}", "PreferencesOverride": {{"{}": [{}]}}}})", base, list, entries);
    };
    auto entry = [](std::string_view name, std::string_view value) {
        return fmt::format(R"({{"preferenceName": "{}", "preferenceValue": "{}", "overrideNumber": 1}})", name, value);
    };
    struct {
        const char* list;
        std::string name, email;
    } cases[] = {{"customPreferences", "own", "base"},
                 {"forceCustomPreferences", "own", "base"},
                 {"overrideCustomPreferences", "own", ""}};
    // The own name wins in each list. The base's email, which the edition does not mention, is
    // expected to come through in the first two lists but not in overrideCustomPreferences.
    for (auto& [list, name, email] : cases) {
        SCOPED_TRACE(list);
        device.Restart();
        WriteFile(Folders::Assets() / "editions/base/edition.json",
                  edition("", list, entry("sUserName", "base") + "," + entry("sUserEmail", "base")));
        ASSERT_TRUE(Load(edition("base", list, entry("sUserName", "own"))));
        Preferences::Init();
        EXPECT_EQ(preferences.userName.Get(), name);
        EXPECT_EQ(preferences.userEmail.Get(), email);
    }
}

TEST(Editions, ShowWhatIsForTheirKindOfDevice) {
    FreshDevice device;
    Object& menu = Object::Create("Menu");
    for (auto name : {"Phone", "Desktop", "Both"}) Object::Create(name, menu);
    auto entry = [](XRDeviceBrand brand, std::vector<std::string> objects) {
        BrandHandler::BrandElements entry;
        entry.brandName = brand;
        entry.brandObjects = std::move(objects);
        return entry;
    };
    LumoraConfig::Get().buildForBrand = XRDeviceBrand::Standalone;
    BrandHandler brands;
    // "Menu/Both" is listed for the fitting brand and for another one. It has to end up active, so
    // switching off the other brand's objects must not undo what the fitting entry switches on.
    brands.brandSettings = {entry(XRDeviceBrand::Standalone, {"Menu/Desktop", "Menu/Both"}),
                            entry(XRDeviceBrand::Cardboard, {"Menu/Phone", "Menu/Both"})};
    brands.SwitchObjects();
    EXPECT_FALSE(menu.Child("Phone")->Active());
    EXPECT_TRUE(menu.Child("Desktop")->Active());
    EXPECT_TRUE(menu.Child("Both")->Active());
    // The part after the colon names a component on the object before it. There is no Lamp under
    // Both, and that is logged with the whole path.
    ObjectSwitcher::Switch({}, {"Menu/Both/Lamp:Both"}, true);
    EXPECT_TRUE(device.Logged("Component not found: Menu/Both/Lamp:Both"));
}

} // namespace lumora
