#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Preferences.h"

#include "engine/base/Pattern.h"
#include "support/TestPaths.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

#include <set>

namespace lumora {

class LanguageTest : public testing::Test {
protected:
    LanguageTest() {
        Folders::SetAssets(world.folder / "assets");
        Write("en", R"({"language": "English", "terms": {"A/Hello": "Hello", "A/Load": "Loaded {0}% of {[APPNAME]}",
                        "A/Only": "Only here", "A/Bad": "Needs {1} {x"}})");
        Write("de", R"({"language": "Deutsch", "englishName": "German", "terms": {"A/Hello": "Hallo"}})");
        Customization::Get().appSettings.appName = "Demo {App}";
        AppInfo::appName = "Demo {App} Cardboard";
        Customization::Get().appSettings.defaultLanguage = "de-AT";
        preferences.language.SetForThisRun("");
        LanguageTools::Init();
    }
    ~LanguageTest() override {
        Folders::SetAssets(TestPaths::assets);
        Customization::Get().Reset();
        Preferences::Reset();
    }
    void Write(const std::string& code, std::string_view text) {
        WriteFile(world.folder / "assets/texts" / (code + ".json"), text);
    }
    TestWorld world;
};

TEST_F(LanguageTest, TheInterfaceFollowsTheUser) {
    EXPECT_EQ(LanguageTools::GetLanguages(), (std::vector<std::string>{"English", "Deutsch"}));
    EXPECT_EQ(preferences.language.Get(), "Deutsch") << "the edition's choice";
    EXPECT_EQ(LanguageTools::GetTranslation("A/Hello"), "Hallo");
    EXPECT_EQ(LanguageTools::GetTranslation("A/Only"), "Only here") << "English where the language has no text";

    int changes = 0;
    auto heard = LanguageTools::onLanguageChanged.Add([&] { changes++; });
    preferences.language.SetForThisRun("english");
    preferences.language.SetForThisRun("English");
    preferences.language.SetForThisRun("Klingon");
    EXPECT_TRUE(world.Logged("Preferred language not found: Klingon"));
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(LanguageTools::GetTranslation("A/Hello"), "Hello");
}

TEST_F(LanguageTest, AChosenLanguageThatIsTakenBackWaitsAndTheEditionsIsShown) {
    preferences.language.Set("Français");
    LanguageTools::Init();
    EXPECT_TRUE(world.Logged("Preferred language not found: Français"));
    EXPECT_EQ(LanguageTools::CurrentLanguage() + preferences.language.Get(), "DeutschDeutsch");
    EXPECT_EQ(KeyValueStore::Get().GetText("sLanguage"), "Français");
}

TEST_F(LanguageTest, AnEditionsOwnWordsComeFirst) {
    auto write = [&](const char* file, const char* text) { WriteFile(Folders::Assets() / "editions" / file, text); };
    write("base/edition.json", "{}");
    write("own/edition.json", R"({"basedOn": "base"})");
    write("base/texts/de.json", R"({"terms": {"A/Hello": "Servus", "A/Bell": "Klingeln"}})");
    write("own/texts/de.json", R"({"terms": {"A/Hello": "Moin"}})");
    write("own/texts/nl.json", R"({"language": "Nederlands", "terms": {"A/Hello": "Hallo!"}})");
    write("own/texts/fr.json", R"({"terms": {"A/Hello": "Salut"}})");
    ASSERT_TRUE(Customization::Get().Load("own"));
    LanguageTools::Init();
    EXPECT_TRUE(world.Logged("Unusable texts")) << "a new language needs a name";
    EXPECT_EQ(LanguageTools::GetLanguages(), (std::vector<std::string>{"English", "Deutsch", "Nederlands"}));
    LanguageTools::SetLanguage("de");
    EXPECT_EQ(LanguageTools::GetTranslation("A/Hello") + LanguageTools::GetTranslation("A/Bell"), "MoinKlingeln");
    LanguageTools::SetLanguage("nl");
    EXPECT_EQ(LanguageTools::GetTranslation("A/Hello") + LanguageTools::GetTranslation("A/Only"), "Hallo!Only here");
}

TEST_F(LanguageTest, WhereNobodyReachesTheSettingsTheInterfaceFollowsTheTour) {
    Customization::Get().appSettings.allowTourTranslation = true;
    pugi::xml_document tour;
    tour.load_string(R"(<translations>
        <json>{"languages": ["de", "tlh"], "projectLanguage": "en-GB", "translations": {}}</json>
        <projecttranslation langcode="en-GB" langname="English"/><projecttranslation langcode="de" langname="Deutsch"/>
        <projecttranslation langcode="tlh" langname="Klingon"/></translations>)");
    auto after = [&](std::string_view button) {
        ProjectTranslation::SetLanguage(button);
        return LanguageTools::CurrentLanguage();
    };
    const std::function<void()> ends[] = {[] { EventManager::onTourStart(); },
                                          [] { EventManager::onNextVisitor(false); }};
    auto flip = [](Preference<bool>& preference) { preference.SetForThisRun(!preference.Get()); };
    const std::function<void()> doors[] = {[=] { flip(preferences.enableGallery); },
                                           [=] { flip(preferences.hideSettings); },
                                           [] { Customization::Get().appSettings.useCustomMenu ^= true; }};
    for (auto& door : doors)
        for (auto& end : ends) {
            ProjectTranslation::StoreTourTranslations(tour.first_child());
            EXPECT_EQ(after("tlh"), "Deutsch");
            EXPECT_EQ(after("en"), "Deutsch") << "users choose for themselves";
            door();
            ProjectTranslation::TakeOver("en-GB");
            EXPECT_EQ(LanguageTools::CurrentLanguage(), "Deutsch") << "nobody has asked for it";
            EXPECT_EQ(after("en"), "English") << "the tour speaks it already";
            EXPECT_EQ(after("de") + after("en"), "DeutschEnglish");
            EXPECT_EQ(after("tlh"), "English") << "the interface has no such words";
            EventManager::onNextVisitor(true);
            EXPECT_EQ(LanguageTools::CurrentLanguage(), "English") << "who says so has chosen it";
            end();
            EXPECT_EQ(LanguageTools::CurrentLanguage(), "Deutsch") << "the next visitor begins as this one did";
            door();
        }
    ProjectTranslation::ResetTranslations();
}

TEST_F(LanguageTest, MissingTextsAndArgumentsDoNoHarm) {
    EXPECT_EQ(LanguageTools::GetTranslation("Files/File not found"), "File not found");
    EXPECT_EQ(LanguageTools::GetTranslation("A/New", "{0} new", {"2"}), "2 new");
    EXPECT_TRUE(world.Logged("Translation not found for: Files/File not found"));
    EXPECT_TRUE(world.Logged("Translation not found for: A/New"));
    EXPECT_EQ(LanguageTools::GetTranslation("A/Load", {}, {"{0}"}), "Loaded {0}% of Demo {App}");
    EXPECT_EQ(LanguageTools::GetTranslation("A/Bad", "Default {0}", {"7"}), "Default 7");
    EXPECT_TRUE(world.Logged("Malformed format placeholders for term: A/Bad"));
}

TEST_F(LanguageTest, TextsNameLiveValues) {
    EXPECT_EQ(LanguageParameters::FormatText("{[appname]}, {[XYZ]}{[NEWVERSION]} {[open"),
              "Demo {App}, {[XYZ]} {[open");
    LanguageParameters::Provide("newVersion", [] { return "2.0"; });
    EXPECT_EQ(LanguageParameters::GetParameterValue("newversion"), "2.0");
    LanguageParameters::Provide("NEWVERSION", {});
}

TEST_F(LanguageTest, AToursOwnTranslations) {
    using P = ProjectTranslation;
    Customization::Get().appSettings.allowTourTranslation = true;
    pugi::xml_document document;
    document.load_string(R"(<translations>
        <json>{"languages": ["en", "de-AT", "fr"], "projectLanguage": "en",
               "translations": {"Hall": ["Hall", "Halle"], "Door": ["Door", ""]}}</json>
        <projecttranslation langcode="en" langname="English"/><projecttranslation langcode="de-AT" langname="Deutsch"/>
        <projecttranslation langcode="en" langname="Again"/><projecttranslation langcode="fr"/></translations>)");
    P::StoreTourTranslations(document.first_child());
    P::ParseSkinTranslation(R"({"languages": ["de-AT"], "projectLanguage": "en", "translations": {"Menu": ["Menü"]}})");
    EXPECT_EQ(P::GetTranslation("Hall"), "Hall");

    int changes = 0;
    auto heard = P::onLanguageChanged.Add([&] { changes++; });
    P::SetLanguage("DE");
    P::SetLanguage("deutsch");
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(P::GetTranslation("Hall"), "Halle");
    EXPECT_EQ(P::GetTranslation("Menu"), "Menü");
    EXPECT_EQ(P::GetTranslation("Door"), "Door") << "an empty translation is none";
    P::SetLanguage("xx");
    EXPECT_TRUE(world.Logged("The tour has no such language: xx"));

    std::string mistake;
    auto listening = EventManager::onAuthorError.Add([&](auto& text) { mistake = text; });
    P::ParseSkinTranslation("{broken");
    EXPECT_TRUE(world.Logged("Error parsing translation JSON"));
    EXPECT_TRUE(mistake.starts_with("Translations are left out")) << mistake;
    EXPECT_EQ(P::GetTranslation("Hall"), "Halle");
    P::ResetTranslations();
    EXPECT_EQ(P::GetTranslation("Hall"), "Hall");
}

/// All terms that the code requests by name are in the English file. The other languages are translated from it.
TEST(Texts, EnglishHasAllTermsInUse) {
    std::string english = *ReadFile(Path(TestPaths::assets) / "texts/en.json");
    Pattern terms(R"re((?:GetTranslation|SetTerm)\(\s*"([^"/]+/[^"]+)"\s*[,)])re");
    int found = 0;
    for (auto& entry : std::filesystem::recursive_directory_iterator(Path(TestPaths::assets).parent_path() / "src"))
        if (entry.path().extension() == ".cpp")
            for (auto& match : terms.FindAll(*ReadFile(entry.path()))) {
                EXPECT_NE(english.find('"' + match[1] + '"'), std::string::npos) << match[1] << " in " << entry.path();
                found++;
            }
    EXPECT_GT(found, 0);
}

TEST(Texts, EveryTranslationHasThePlaceholdersOfItsEnglish) {
    const Path folder = Path(TestPaths::assets) / "texts";
    Json english = ParseJson(*ReadFile(folder / "en.json")).value()["terms"];
    auto placeholders = [pattern = Pattern(R"(\{[^}]*\})")](const std::string& text) {
        std::set<std::string> found;
        for (auto& match : pattern.FindAll(text)) found.insert(match[0]);
        return found;
    };
    for (auto& entry : std::filesystem::directory_iterator(folder)) {
        if (entry.path().extension() != ".json") continue;
        Json terms = ParseJson(*ReadFile(entry.path())).value()["terms"];
        for (auto& [term, text] : terms.items())
            EXPECT_EQ(placeholders(text), placeholders(english.value(term, "{gone}")))
                << term << " in " << entry.path();
    }
}

} // namespace lumora
