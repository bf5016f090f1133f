/*
 * Runs small editions, each written as JSON into a temporary folder, and checks what they change
 * in the interface. A test loads its edition, builds the parts of the interface that it needs,
 * lets Placement create the edition's objects and then uses the result as a visitor would. Loading
 * comes first, because the dialogs and the placed objects are made from what the edition says. The
 * state of the managers is static and shared, so a test sets what it relies on.
 */
#include "app/Placeables.h"
#include "foundation/edition/Placement.h"
#include "hotspots/HotspotSelector.h"
#include "hotspots/marks/HotspotMark.h"
#include "library/MainMenu.h"
#include "support/Await.h"
#include "support/TestPaths.h"
#include "ui/InterfaceWorld.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/LoadingIndicator.h"
#include "xr/devices/ControllerButtons.h"

namespace lumora {
namespace {

/// Tests which parts of the program an edition can replace with nothing but its file.
struct EditionPartsTest : InterfaceWorld {
    EditionPartsTest() { AddPlaceables(); }
    void Load(std::string_view edition) {
        WriteFile(assets / "editions/own/edition.json", edition);
        WriteFile(assets / "editions/own/sun.png", EncodePng(Image(8, 8)));
        // The program's assets lie in the temporary folder only while the edition is loaded. After
        // that the tests' usual assets count again, for everything that is built later.
        Folders::SetAssets(assets.Get());
        ASSERT_TRUE(Customization::Get().Load("own"));
        Folders::SetAssets(TestPaths::assets);
    }
    // Makes a mark the way a tour does: the selector picks a template by the hotspot's skin id,
    // and the template creates the object below a new parent. The reference stays good as long as
    // that object lives in the world.
    static HotspotMark& MarkWith(std::string_view skinId) {
        Record hotspot;
        hotspot.Set("skinid", std::string(skinId));
        hotspot.Set("x_mode", "info");
        Object& parent = Object::Create("Hotspots");
        return *HotspotSelector::GetHotspotTemplate(hotspot, HotspotType::Normal)("Point01", parent)
                    .GetObject()
                    .GetBelow<HotspotMark>();
    }
    // A member, so that the edition's files are there for the whole test and a picture can still
    // be read after Load has returned.
    TemporaryFolder assets;
};

TEST_F(EditionPartsTest, ItsPictureIsOnTheMarksThatItNames) {
    Load(R"({"Placement": {"objects": [{"at": "Marks",
        "HotspotLook": {"skinIds": ["ht_sun"], "picture": "sun.png", "size": [80, 60]}}]}})");
    Placement::PlaceAll();
    // The two ids differ only in the case of one letter. The second mark must keep its usual size,
    // 44, so skin ids are compared exactly.
    HotspotMark &sun = MarkWith("ht_sun"), &usual = MarkWith("ht_Sun");
    // The picture comes some frames after the mark. A square of 8 by 8, fitted into 80 by 60,
    // becomes 60 by 60.
    EXPECT_TRUE(RunUntil([&] {
        world.Step();
        return sun.Disc().Size() == glm::vec2(60);
    }));
    EXPECT_EQ(usual.Disc().Size(), glm::vec2(44));
    // The look lasts as long as the object that brought it: a mark made afterwards has no icon of
    // the edition, though its skin id is the same.
    World::Get().Find("Marks")->Destroy();
    world.Step();
    EXPECT_EQ(MarkWith("ht_sun").Disc().GetObject().Child("Icon-Edition"), nullptr);
}

TEST_F(EditionPartsTest, ItsSignStandsThereWhileAPlaceLoads) {
    Load(R"({"Placement": {"objects": [{"at": "Loading/Sign", "size": [160, 120], "position": [0, 40, 0],
        "SceneRole": {"as": "loadingIndicator"}}]}})");
    LoadingIndicator::Build();
    Placement::PlaceAll();
    // Being placed is not enough to be seen. The sign has the role of the loading indicator and
    // waits for Show.
    EXPECT_FALSE(IsThere("Loading/Sign"));
    StateManager::fadeState = FadeState::Black;
    LoadingIndicator::Show();
    world.Run(1);
    // The edition's sign takes the place of the usual panel, so just one of them may be seen.
    EXPECT_TRUE(IsThere("Loading/Sign") && !IsThere("Loading/Panel"));
    EXPECT_EQ(At("Loading/Sign").Get<Rectangle>()->Size(), glm::vec2(160, 120));
    LoadingIndicator::Hide();
    EXPECT_FALSE(IsThere("Loading/Sign"));
}

TEST_F(EditionPartsTest, ItsPanelOpensOnAnEventOfIts) {
    Load(R"({"AppSettings": {"customDialogCanvas": [{"name": "Help", "buttons": [{"name": "OK", "text": "Thanks"}]}]},
        "Placement": {"objects": [{"at": "Clicks", "EditionEvent": {"on": "onTripleClick", "dialog": "help"}}]}})");
    DialogManager::Build();
    Placement::PlaceAll();
    // The event is raised directly, without a controller. The edition writes "help" and the dialog
    // is called "Help", so this name is found whatever its case.
    ControllerButtons::onTripleClick();
    world.Run(0.5);
    EXPECT_TRUE(DialogManager::IsDialogOpen("Help"));
    Work("Dialogs/Panels/Help/Buttons/OK");
    EXPECT_FALSE(DialogManager::IsDialogOpen("Help"));
}

TEST_F(EditionPartsTest, WordsAboutItOpenOverTheMenu) {
    Load(R"({"Placement": {"objects": [{"at": "Board/About", "AboutHandler": {"title": "About us", "pages": [
        {"title": "Hours", "text": "Ten to five."}, {"title": "People", "text": "Friends."}]}}]}})");
    StateManager::appState = AppState::Menu;
    DialogManager::Build();
    MainMenu::Build();
    PanelCanvas::Create("Board", Look::ScreenOrder::Menu);
    Placement::PlaceAll();
    world.Run(0.2);
    // Chooses a list in the menu behind the board, so that the end of the test can tell whether
    // reading the pages has changed it.
    MainMenu::The().GetFavorites();
    EXPECT_FALSE(IsThere("Board/About/Menu") || IsThere("Board/About/Text1"));
    Work("Board/About/Head/Open");
    // Pages are counted from one: the second, "People", is opened by Page2 and shown as Text2.
    // Opening it closes the list of pages.
    Work("Board/About/Menu/Page2");
    EXPECT_FALSE(IsThere("Board/About/Menu") || IsThere("Board/About/Text1"));
    EXPECT_EQ(TextAt("Board/About/Text2/Top/Heading"), "People");
    Work("Board/About/Text2/Top/Close");
    EXPECT_FALSE(IsThere("Board/About/Text2"));
    EXPECT_EQ(TourLists::currentMenu, "Favorites") << "as before";
    // The current list is static and would otherwise be carried into the next test.
    TourLists::Reset();
}

} // namespace
} // namespace lumora
