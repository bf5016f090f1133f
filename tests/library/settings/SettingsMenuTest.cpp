/*
 * Works the settings menu through its controls and checks the preferences, the storage path and
 * the shown texts that result. The fixture opens the menu at a section and builds the paths of its
 * rows, which the tests then work and read. Where a value has to outlast the run, Restart reads
 * the settings again before the check. Some tests set stored values first and open the menu
 * afterwards, to see how it copes with them.
 */
#include "library/settings/SettingsMenu.h"

#include "content/CacheManager.h"
#include "engine/base/KeyValueStore.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "ui/InterfaceWorld.h"
#include "ui/widgets/VRButtonDebug.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {
namespace {

struct SettingsMenuTest : InterfaceWorld {
    // The menu belongs to this state: the About test switches to Tour and finds it closed.
    SettingsMenuTest() { StateManager::appState = AppState::Menu; }
    // May be called again within a test to change to another section.
    void Open(std::string_view section) {
        SettingsMenu::ShowMenu();
        world.Run(0.3);
        Work(Row(fmt::format("Sections/{}", section)));
    }
    static std::string Row(std::string_view path) { return fmt::format("SettingsMenu/Sheet/Panel/{}", path); }
    /// Reads the settings again, as after a restart.
    static void Restart() {
        // Init comes last, so that stored preferences can override what the edition has just
        // loaded. The last test depends on this.
        Preferences::Reset();
        Customization::Get().Load("lumora");
        Preferences::Init();
    }
};

using SettingsInEveryWay = InEveryWay<SettingsMenuTest>;
INSTANTIATE_TEST_SUITE_P(, SettingsInEveryWay, everyWay);

TEST_P(SettingsInEveryWay, EachKindOfRowIsWorkedAndKept) {
    Open("Tours");
    Work(Row("Tours/sStartMenu/Control/Choice"));
    // The options are counted from zero. This one is stored as "Storage", as the check after the
    // restart shows.
    Work(Row("Tours/sStartMenu/Control/Choice/List/Option2"));
    Work(Row("Tours/bAutoStartTour/Control/Switch"));
    // The inactivity rows are on a later page and have to be brought up before they can be worked.
    Work("SettingsMenu/Sheet/Pages/Next");
    Work(Row("Tours/bInactivityTimerEnabled/Control/Switch"));
    Work(Row("Tours/fInactivityTime/Control/More"));
    EXPECT_EQ(TextAt(Row("Tours/fInactivityTime/Control/Number")), "6");
    Open("Sound");
    Work(Row("Sound/fGlobalVolume/Control/Slider"));
    // Pointing at the slider sets it near its middle. Keys have no position, so ten steps to the
    // left have to bring it to about the same 0.5.
    for (int i = 0; way == Way::Keys && i < 10; i++) Press(Key::Left);
    int closed = 0;
    Subscription listening = SettingsMenu::onClosed.Add([&] { closed++; });
    Work("SettingsMenu/Sheet/Header/Close");
    EXPECT_EQ(closed, 1);
    EXPECT_FALSE(SettingsMenu::IsOpen());
    EXPECT_TRUE(session.clicks.empty()) << "settings are this device's own";

    Restart();
    EXPECT_EQ(preferences.startMenu.Get(), "Storage");
    EXPECT_FALSE(preferences.autoStartTour.Get());
    EXPECT_EQ(preferences.inactivityTime.Get(), 6);
    EXPECT_NEAR(preferences.globalVolume.Get(), 0.5, 0.06);
}

TEST_F(SettingsMenuTest, AHeadsetsRowsSayWhyTheyCannotBeUsedAndTheHandChangesAtOnce) {
    Open("Pointing");
    Work(Row("Pointing/bUseHands/Control/Switch"));
    EXPECT_TRUE(preferences.useHands.Get());
    EXPECT_EQ(TextAt(Row("Pointing/bUseHands/Words/Small")), "Only in a headset");

    Use(Way::Laser);
    // Gives the left controller the state of the right one, so that there is a left hand to change
    // to.
    script->next.controllers.left = script->next.controllers.right;
    Work(Row("Pointing/sHandedness/Control/Choice"));
    Work(Row("Pointing/sHandedness/Control/Choice/List/Option1"));
    EXPECT_EQ(ControllerHandler::Primary(), PrimarySide::Left);
}

TEST_F(SettingsMenuTest, StoredValuesOfOtherReleasesAreShownAsWellAsCanBe) {
    // The two unknown texts are treated differently: "viewed" is replaced in the store by
    // "Online", while "Both" is only displayed as "Right" and stays stored.
    preferences.startMenu.Set("viewed");
    preferences.handedness.Set("Both");
    preferences.gazeTimer.Set(4.8f);
    Open("Tours");
    EXPECT_EQ(KeyValueStore::Get().GetText("sStartMenu"), "Online");
    Open("Pointing");
    EXPECT_EQ(TextAt(Row("Pointing/sHandedness/Control/Choice")), "Right");
    EXPECT_EQ(preferences.handedness.Get(), "Both");
    Work(Row("Pointing/fGazeTimer/Control/More"));
    EXPECT_EQ(TextAt(Row("Pointing/fGazeTimer/Control/Number")), "5.0 s");
    // The number is written anew with a decimal comma while the section stays open.
    preferences.language.SetForThisRun("Deutsch");
    EXPECT_EQ(TextAt(Row("Pointing/fGazeTimer/Control/Number")), "5,0 s");
}

TEST_F(SettingsMenuTest, AboutFollowsTheServersMessageEmptiesTheCacheAndGoesWithTheMenu) {
    VRButtonDebug::Build();
    WriteFile(CacheManager::CacheDirectory() + "kept.png", "x");
    Open("About");
    // Set while the section is already open, so the row has to follow the change. The unclosed tag
    // must come through as it is.
    KeyValueStore::Get().SetText("SettingsMessage", "Ask at the <b>desk");
    Work(Row("About/Cache/Control/Button"));
    EXPECT_FALSE(CacheManager::CacheFileExists("kept.png"));
    EXPECT_EQ(TextAt(Row("About/Version/Words/Small")), "Ask at the <b>desk");
    // The first pass switches the debug tools on and the second off again.
    for (bool shown : {true, false}) {
        Work(Row("About/bShowDebugTools/Control/Switch"));
        EXPECT_EQ(IsThere("Debug/DebugButton"), shown);
    }
    StateManager::appState = AppState::Tour;
    EXPECT_FALSE(SettingsMenu::IsOpen());
}

TEST_F(SettingsMenuTest, OnlyAFolderThatIsThereBecomesTheTourFolderAndNoneMeansTheUsualOne) {
    // Takes the place of the dialogs and counts the errors instead of showing them.
    struct CountedMessages : Dialogs {
        void ShowError(std::string_view, std::string_view, float, std::function<void()>, std::function<void()>,
                       std::string_view) override {
            count++;
        }
        int count = 0;
    } messages;
    messages.PlugIn();
    Open("Tours");
    const std::string there = world.folder.Get().string() + "/";
    auto& field = *At(Row("Tours/Folder/Control/Path")).Get<InputField>();
    auto type = [&](const std::string& typed) {
        field.Activate();
        field.SetText(typed);
        Press(Key::Enter);
    };
    // The valid folder has to come first, because the other two must leave the path at it. The
    // missing folder and "." raise one error each, hence the count of 2.
    for (std::string typed : {there, there + "missing", std::string(".")}) {
        type(typed);
        EXPECT_EQ(StorageManager::internalStoragePath, there);
        EXPECT_EQ(field.Text(), typed) << "a mistake can be mended";
    }
    EXPECT_EQ(messages.count, 2);
    const std::string usual = StorageManager::usualStoragePath, small = Row("Tours/Folder/Words/Small");
    EXPECT_EQ(TextAt(small), "When empty: " + GetUserPath(usual));
    type("");
    // Compares two values at once: after an empty entry both the storage path and the text of the
    // field are the usual path.
    EXPECT_EQ(StorageManager::internalStoragePath + field.Text(), usual + usual);
    // The hint about the usual folder goes with the next step, once that folder is in use.
    world.Step();
    EXPECT_FALSE(IsThere(small));
    world.input.SetClipboard("/pasted");
    Work(Row("Tours/Folder/Control/Path/Paste"));
    EXPECT_EQ(field.Text(), "/pasted");
}

TEST_F(SettingsMenuTest, AnUprightWindowHasItsSectionsAboveTheRows) {
    Open("Tours");
    Display::Resize(400, 720);
    world.Run(0.1);
    auto corners = [](std::string_view path) { return At(Row(path)).Get<Rectangle>()->WorldCorners(); };
    auto row = corners("Tours/sStartMenu");
    // Corner 0 is at the lower left, 1 at the upper left and 2 on the right. The section's lower
    // edge must therefore lie above the row's upper edge, and the row must end within 40 of either
    // side of the 400 wide window.
    EXPECT_GT(corners("Sections/About")[0].y, row[1].y);
    EXPECT_TRUE(row[0].x > 0 && row[0].x < 40 && row[2].x > 360 && row[2].x < 400);
}

TEST_F(SettingsMenuTest, ALanguageShowsAtOnce) {
    Open("Language");
    Work(Row("Language/sLanguage/Control/Choice"));
    Work(Row("Language/sLanguage/Control/Choice/List/Option0"));
    EXPECT_EQ(TextAt("SettingsMenu/Sheet/Header/Title"), "Einstellungen");
    EXPECT_EQ(TextAt(Row("Language/sLanguage/Control/Choice")), "Deutsch");
}

TEST_F(SettingsMenuTest, AStoredChoiceAboutMenusHoldsOverTheEdition) {
    preferences.enablePopupMenu.Set(false);
    Restart();
    EXPECT_FALSE(Customization::Get().appSettings.popupMenuEnabled);
    // The preference that was not touched leaves its menu enabled.
    EXPECT_TRUE(Customization::Get().appSettings.menuEnabled);
}

} // namespace
} // namespace lumora
