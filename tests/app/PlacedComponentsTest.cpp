/*
 * Loads the test edition "everything", lets it place its components in a simulated scene and
 * checks them by what a visitor would notice: texts, positions, opened pages, sounds and log
 * lines. The base fixture does the placing once for each test; the tests then drive scripted input
 * and the simulated clock and read the outcome by object path. One derived fixture fires an
 * edition event to wake objects that are hidden at first, the other adds a display and a dummy
 * audio driver for streaming. Names of components have to be registered before the edition is
 * loaded, and the canvases have to stand before anything is placed on them.
 */
#include "app/Placeables.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Drawable.h"
#include "engine/sound/SoundMixer.h"
#include "engine/ui/ScrollView.h"
#include "foundation/edition/Placement.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/values/ScenePaths.h"
#include "hotspots/HotspotSelector.h"
#include "hotspots/marks/HotspotMark.h"
#include "library/CardGrid.h"
#include "library/LibraryWorld.h"
#include "library/settings/SettingsMenu.h"
#include "scripts/VRScript.h"
#include "services/server/TourFeed.h"
#include "session/panels/RemoteScreenLoader.h"
#include "session/panels/WindowsRemoteSettings.h"
#include "state/skin/SkinVariables.h"
#include "streaming/BothEnds.h"
#include "streaming/streams/GameViewEncoder.h"
#include "streaming/streams/PointCloudStream.h"
#include "streaming/transport/NetworkActionServer.h"
#include "streaming/transport/NetworkDiscovery.h"
#include "streaming/transport/StreamedViews.h"
#include "streaming/transport/VelaDataStreamComponent.h"
#include "support/Ears.h"
#include "support/Films.h"
#include "support/ScriptedPage.h"
#include "support/TestDisplay.h"
#include "support/TestPaths.h"
#include "support/WebServer.h"
#include "ui/canvases/DynamicCanvasScaler.h"
#include "ui/canvases/PanelCanvas.h"
#include "xr/devices/ControllerButtons.h"

namespace lumora {
namespace {

/// The edition in tests/data/editions/everything places components with nothing but its file. What can't be shown at
/// work here is of no use to anybody who writes an edition.
struct PlacedComponentsTest : LibraryWorld {
    // The order of these steps matters. Loading an edition already reports unknown component
    // names, so AddPlaceables comes first. The assets folder points at the test data only while
    // the edition is read and then goes back to the program's own assets, which the rest of the
    // test works with.
    PlacedComponentsTest() {
        AddPlaceables();
        Folders::SetAssets(TestPaths::data);
        EXPECT_TRUE(Customization::Get().Load("everything"));
        Folders::SetAssets(TestPaths::assets);
        // Both canvases are made by hand because paths such as Board/Words and Banner/Menu lie
        // below them. Only Board is switched off while things are placed, so components are placed
        // on a hidden panel as well as on a visible one.
        for (auto* name : {"Board", "Banner"}) PanelCanvas::Create(name, Look::ScreenOrder::Menu);
        Object::Create("VRScript").Add<VRScript>();
        // Most panels, such as the menu's, are hidden when an edition puts things on them.
        Object& board = At("Board");
        board.SetActive(false);
        Placement::PlaceAll();
        board.SetActive(true);
        // Half a second of simulated time lets the placed components begin before a test reads or
        // touches them.
        world.Run(0.5);
    }
    // Keeps the node that was asked for and goes nowhere, so a click on an exit can be checked
    // without a tour being loaded.
    void OpenPanorama(std::string_view node, std::string_view, bool) override { opened = node; }
    /// Where the middle of a thing in the scene is seen.
    static glm::vec2 PixelOf(std::string_view path) { return Camera::Main()->WorldToScreen(At(path).Position()); }
    // Reads what a probe has written below Probes/Column; the texts of the probes are compared by
    // the lab and stream tests.
    static std::string Probe(const std::string& name) { return TextAt("Probes/Column/" + name); }
    // Drags with the mouse from one pixel by an offset in pixels; a positive y lifts things.
    // Moving and pressing get a step each, so the pointer already lies on the thing when the
    // button goes down. The movement is made while the button is held and has a tenth of a second
    // to take effect before the release.
    void Drag(glm::vec2 from, glm::vec2 way) {
        world.input.MoveMouse(from);
        world.Step();
        world.input.Press();
        world.Step();
        world.input.MoveMouse(from + way);
        world.Run(0.1);
        world.input.Release();
        world.Step();
    }

    ScriptedPage::All pages;
    std::string opened;
    // Bound before the constructor's body runs, hence before the edition is loaded. It relies on
    // Load filling the same controller instead of putting another in its place. Tests fire the
    // edition's events through it.
    AppController& app = Customization::Get().appController;
};

TEST_F(PlacedComponentsTest, WordsAndButtonsWork) {
    Click(At("Board/Words"));
    // Has to stop the test on failure, since front() on an empty list is undefined.
    ASSERT_EQ(pages.Open().size(), 1u);
    EXPECT_EQ(pages.Open().front()->address, "https://example.org/");
    world.Run(2);
    Work(*At("Page").FindBelow("Close"));
    EXPECT_EQ(pages.Open().size(), 0u);

    EXPECT_EQ(TextAt("Board/Ask/Button"), "Ask us");
    // Pointing is enough to bring up the hint, without a click. Its opacity is compared with
    // exactly 1, so the half second has to cover the whole of its appearance.
    Point(At("Board/Ask/Button"));
    world.Run(0.5);
    EXPECT_EQ(TextAt("Board/Hint"), "We are at the desk");
    EXPECT_EQ(At("Board/Hint").Get<CanvasGroup>()->alpha, 1);
    EXPECT_GT(At("Board/Item").Get<Rectangle>()->Size().y, 60);
}

TEST_F(PlacedComponentsTest, PartsOfAPanelFollowPreferencesAndClicks) {
    // No step lies between setting the preference and reading the label, so the text has to follow
    // at once. The tint further down depends on the pointer and does get a step.
    preferences.userName.Set("Ann");
    EXPECT_EQ(TextAt("Board/Visitor"), "Hello Ann");
    Point(At("Board/Visitor"));
    world.Step();
    EXPECT_EQ(At("Board/Visitor").Get<Label>()->Tint(), Colour(1, 0, 0, 1));

    // All four are absent at the start. Without this check, their presence later would not prove
    // that the preference or the door had brought them.
    EXPECT_FALSE(IsThere("Board/Tilted") || IsThere("Board/InMenu") || IsThere("Board/Old") || IsThere("Board/Room"));
    preferences.useTilt.Set(true);
    EXPECT_TRUE(IsThere("Board/Tilted"));
    // The door treats its two things differently: the first click shows both Old and Room, the
    // second takes only Room away again.
    Work("Board/Door/Button");
    EXPECT_TRUE(IsThere("Board/Old") && IsThere("Board/Room"));
    world.Run(0.55); // the next one is no double click
    Work("Board/Door/Button");
    EXPECT_TRUE(IsThere("Board/Old") && !IsThere("Board/Room"));

    // The glow may be rising or falling at the moment it is read, so only the size of the change
    // within half a second counts.
    float before = At("Board/Glow").Get<CanvasGroup>()->alpha;
    world.Run(0.5);
    EXPECT_GT(std::abs(At("Board/Glow").Get<CanvasGroup>()->alpha - before), 0.2f);
}

TEST_F(PlacedComponentsTest, APanelIsDraggedByItsTitle) {
    // The grip is on the title, Top, while the position that is read belongs to its parent, Panel:
    // the title has to carry the whole panel. The drag is purely horizontal, so y must stay
    // exactly equal. For x a gain of more than 20 is asked for from 60 pixels, since canvas units
    // need not equal pixels.
    glm::vec2 from = pointers.MiddleOf(At("Board/Panel/Top")).value();
    auto place = [] { return At("Board/Panel").Get<Rectangle>()->Position(); };
    glm::vec2 before = place();
    Drag(from, {60, 0});
    EXPECT_GT(place().x, before.x + 20);
    EXPECT_EQ(place().y, before.y);
}

TEST_F(PlacedComponentsTest, UsersChooseTheSizeInTheSettings) {
    SettingsMenu::ShowMenu();
    world.Run(0.3);
    Work("SettingsMenu/Sheet/Panel/Sections/Tours");
    // Resolution runs against the size of things: pressing Smaller has to make this number
    // greater.
    float before = DynamicCanvasScaler::All().at(0)->Resolution();
    Work("SettingsMenu/Sheet/Panel/Tours/Size/Control/Smaller");
    EXPECT_GT(DynamicCanvasScaler::All().at(0)->Resolution(), before);
}

TEST_F(PlacedComponentsTest, ThingsInTheSceneStandAndTurnAsTheySay) {
    auto ahead = [](std::string_view name) { return At(name).Forward(); };
    // Compares directions as well as positions with one tolerance. For directions of length one, a
    // distance of 0.06 is an angle of about 3.4 degrees.
    auto same = [](glm::vec3 a, glm::vec3 b) { return glm::distance(a, b) < 0.06f; };
    glm::vec3 before = ahead("Fan");
    world.Run(1);
    // The dot product of two unit vectors is the cosine of the angle between them, so 0 means that
    // Fan has made a quarter turn in one second, in either sense.
    EXPECT_NEAR(glm::dot(before, ahead("Fan")), 0, 0.06f);
    // Twin, Vane and Follower all have to take over Fan's direction. Vane is missing from the next
    // loop because only the other two are expected at the position (0, 2, 5).
    for (auto* name : {"Twin", "Vane", "Follower"}) EXPECT_TRUE(same(ahead(name), ahead("Fan"))) << name;
    for (auto* name : {"Twin", "Follower"}) EXPECT_TRUE(same(At(name).Position(), {0, 2, 5})) << name;
    // The height is multiplied by 0 before the vector is normalised, so Notice has to face the
    // viewer by turning about the vertical alone. If it tilted towards the eyes, this comparison
    // would fail.
    glm::vec3 toViewer = Camera::Main()->GetObject().Position() - At("Notice").Position();
    EXPECT_TRUE(same(ahead("Notice"), glm::normalize(toViewer * glm::vec3(1, 0, 1))));
    EXPECT_TRUE(same(ahead("Rug"), {0, -1, 0}));
    EXPECT_TRUE(same(At("Sign").Position(), {-4, 0, 0}));
    EXPECT_TRUE(At("Laser").Get<LineRenderer>());
    // A cosine of 0.5 belongs to 60 degrees, so the two walls stand at that angle to each other,
    // give or take a little over one degree.
    EXPECT_NEAR(glm::dot(ahead("Wall/Left"), ahead("Wall/Right")), 0.5f, 0.02f);
}

TEST_F(PlacedComponentsTest, ThingsInTheSceneAreClicked) {
    // The button's click ends in the fixture's OpenPanorama, which is where the node's name comes
    // from.
    Work(*At("Exit").FindBelow("Button"));
    EXPECT_EQ(opened, "garden");
    // The same click is made twice on Bell: the first has to show Light, the second has to hide
    // it.
    for (bool on : {true, false}) {
        ClickAt(PixelOf("Bell"));
        world.Run(0.5);
        EXPECT_EQ(IsThere("Light"), on);
    }
}

TEST_F(PlacedComponentsTest, ThingsInTheSceneAreDraggedCarriedAndTurned) {
    // Ball gets its renderer only after some steps. The wait is an ASSERT because the material is
    // read through that pointer below.
    ASSERT_TRUE(world.StepUntil([] { return At("Ball").Get<MeshRenderer>(); }));
    Drag(PixelOf("Ball"), {60, 0});
    EXPECT_NEAR(At("Ball").Position().x, -1.1f, 0.1f);
    EXPECT_EQ(At("Ball").Get<MeshRenderer>()->material->GetVector("_Colour"), Colour(0, 1, 1, 1))
        << "the mouse is on it";
    // Both things have to be at least 0.3 higher half a second after they were let go, so neither
    // may drop back at once. Only Stone is checked again after two more seconds, and then for its
    // exact place, not for one nearby.
    for (auto* name : {"Stone", "Feather"}) {
        glm::vec3 before = At(name).Position();
        Drag(PixelOf(name), {0, 60});
        world.Run(0.5);
        EXPECT_GT(At(name).Position().y, before.y + 0.3f) << name;
    }
    world.Run(2);
    EXPECT_EQ(At("Stone").Position(), glm::vec3(1.6f, 0, 5)) << "it has gone home";
    // The drag is on Handle but the turn is read from Wheel. 100 pixels make 10 degrees, a tenth
    // of a degree for each pixel.
    Drag(PixelOf("Handle"), {100, 0});
    EXPECT_NEAR(EulerAngles(At("Wheel").Rotation()).y, 10, 0.1f);
    EXPECT_TRUE(world.Logged("Pressing down on Handle"));
}

TEST_F(PlacedComponentsTest, ThingsInTheSceneRunScripts) {
    // The scripts leave their results in skin variables, which are read without a further step: a
    // click has to have run its script by the time the helper returns.
    Work(*At("Counter").FindBelow("Button"));
    EXPECT_EQ(SkinVariables::GetText("counted"), "yes");
    ClickAt(PixelOf("Cat"));
    EXPECT_EQ(SkinVariables::GetText("cat"), "purrs");
    for (auto [place, state] : {std::pair("Light", "sleeps"), {"Cat", "looks"}}) {
        // "Light" is not looked up in the scene; for any name but Cat the pointer goes to the
        // corner pixel (1, 1), away from the cat. Leaving makes the variable "sleeps" and coming
        // back makes it "looks", so each value is caused by a change and not left over from the
        // click, which had set "purrs".
        world.input.MoveMouse(std::string_view(place) == "Cat" ? PixelOf("Cat") : glm::vec2(1, 1));
        world.Step();
        EXPECT_EQ(SkinVariables::GetText("cat"), state);
    }
}

TEST_F(PlacedComponentsTest, ThingsStandAsTheNodeTheSystemAndTheSplashSay) {
    // North is changed after everything has been placed, so the components must follow a later
    // change. With 90 degrees the forward direction (0, 0, 1) becomes (1, 0, 0), which is what
    // Anchor has to show.
    NodeState::SetNorth(90);
    world.Run(2);
    EXPECT_NEAR(At("Hall/Anchor").Forward().x, 1, 0.001f);
    EXPECT_NEAR(At("Hall/Board").Forward().z, -1, 0.001f);
    EXPECT_NEAR(At("Hall/Desk").Forward().x, 1, 0.001f);
    EXPECT_EQ(At("Hall/Desk").Position().z, -2);
    EXPECT_EQ(At("Hall/Sun").Position(), glm::vec3(0, 6, -9));
    EXPECT_TRUE(IsThere("Hall/Rings/Ring1"));
    EXPECT_TRUE(world.Logged("Start node: hall"));
}

TEST_F(PlacedComponentsTest, PicturesFilmsPagesAndSoundsOfTheEditionAreThere) {
    // Counts the pictures at or below a path that have a texture by now. Board/Sign and Poster
    // need at least one, Films needs exactly two.
    auto shown = [](std::string_view path) {
        auto pictures = At(path).GetAllBelow<Picture>();
        return std::ranges::count_if(pictures, [](auto* picture) { return picture->GetTexture() != nullptr; });
    };
    EXPECT_TRUE(StandUntil(world, [&] { return shown("Board/Sign") && shown("Poster") && shown("Films") == 2; }));

    WebServer server;
    // The picture is 9 pixels wide so that its width alone tells it from the one Poster showed
    // before.
    server.Serve("/logo.png", {EncodePng(Image(9, 9))});
    // Poster is off while the new picture is announced and has to show it once it is on again.
    // While it is off it is fetched with FindInScene, as are Screen and Link in these tests.
    At("Poster").SetActive(false);
    TourFeed::AnnouncePicture(server.Address("/"), "screenlogo", server.Address("/logo.png"), "2");
    FindInScene("Poster")->SetActive(true);
    EXPECT_TRUE(world.StepUntil([] { return At("Poster").GetBelow<Picture>()->GetTexture()->Width() == 9; }));
    // Here the announcing address belongs to another server than the picture's. It has to be
    // turned down before anything is fetched: the server's count of requests stays at 1, the one
    // for the logo.
    TourFeed::AnnouncePicture("https://example.org/", "screenlogo", server.Address("/other.png"), "3");
    EXPECT_TRUE(world.StepUntil([&] { return world.Logged("other.png is not kept"); }));
    EXPECT_EQ(server.Requests().size(), 1u) << "a server elsewhere may not have this machine asked";

    FindInScene("Screen")->SetActive(true);
    world.Step();
    ASSERT_EQ(pages.Open().size(), 1u);
    EXPECT_EQ(pages.Open().front()->address, "https://example.org/map");

    Ears ears(world);
    // The sound has to be heard first; otherwise the silence after the change to the menu would
    // prove nothing. The half second gives it time to die away.
    EXPECT_TRUE(ears.ComesToHear(500));
    StateManager::appState = AppState::Menu;
    world.Run(0.5);
    EXPECT_LT(ears.Loudness(500), 0.01f);
}

TEST_F(PlacedComponentsTest, WordsFollowTheirValuesAndScrollWithButtons) {
    LanguageParameters::Provide("NEWVERSION", [] { return "9.5"; });
    world.Step();
    EXPECT_EQ(TextAt("Board/News"), "A new version is available: 9.5");
    // An empty function takes the value away again. Provide is a static call, so the provider
    // would otherwise outlast this test.
    LanguageParameters::Provide("NEWVERSION", {});

    // A session in which somebody is joined and viewed. It records what is passed on to it, and
    // the last entry has to come from the component that watches the scrolling.
    struct Watched : RecordedSession {
        SessionStatus Status() const override { return {.available = true, .joined = true, .viewed = true}; }
    } watched;
    Work("Board/Story/Head/Open");
    Work("Board/Story/Menu/Page1");
    // The vertical place in the text, with 1 at the beginning and smaller values further down.
    auto place = [] { return At("Board/Story/Text1/Text/View").Get<ScrollView>()->Normalised().y; };
    EXPECT_EQ(place(), 1);
    Point(At("Board/Down/Button"));
    // The button is held, not clicked, because the text moves for as long as it is down. Half a
    // second takes it from 1 to about 0.7, a speed of 0.6 of the whole in a second.
    world.input.Press();
    world.Run(0.5);
    world.input.Release();
    world.Step();
    EXPECT_NEAR(place(), 0.7f, 0.05f);
    EXPECT_EQ(watched.clicks.back().component, "ScrollWatcher");

    Use(Way::Gaze);
    // By gaze, one use of the bar takes the text from about 0.7 straight to the middle, 0.5.
    Work("Board/Story/Text1/Text/Bar");
    EXPECT_NEAR(place(), 0.5f, 0.05f);
}

TEST_F(PlacedComponentsTest, HeadsetsHaveWhatIsMeantForThem) {
    auto opacity = [] { return At("Banner/Menu").Get<CanvasGroup>()->alpha; };
    EXPECT_EQ(opacity(), 0);
    StateManager::appState = AppState::Menu;
    world.Step();
    EXPECT_EQ(opacity(), 1);
    // The state goes back to Tour because the rest of the test is about a visitor inside a tour.
    StateManager::appState = AppState::Tour;

    EXPECT_FALSE(IsThere("ShopWindow"));
    // Changing to the laser alone has several effects, checked one after another: Banner's canvas
    // is switched off, the drag threshold rises to 30 or more, two components write to the log,
    // and the wand is turned by 30 degrees relative to its controller.
    Use(Way::Laser);
    EXPECT_FALSE(At("Banner").Get<Canvas>()->Enabled());
    EXPECT_GE(pointers.dragThreshold, 30);
    EXPECT_TRUE(world.Logged("[PoseDbg] HEAD"));
    EXPECT_TRUE(world.Logged("[XRLineVisualDebugger] Logging to"));
    EXPECT_NEAR(EulerAngles(At("CameraRig/CameraOffset/RightController/Wand").LocalRotation()).y, 30, 0.01f);
    // The shop window is for a headset that is present but not worn: it comes when the headset is
    // taken off and goes when it is put on.
    for (bool worn : {false, true}) {
        script->next.worn = worn;
        world.Run(0.1);
        EXPECT_EQ(IsThere("ShopWindow"), !worn);
    }

    // The door is used before and after Test. The first use shows Room. The second would hide it,
    // as it does without a headset, but after Test the laser no longer reaches the door, so Room
    // has to remain.
    Work("Board/Door/Button");
    EXPECT_TRUE(IsThere("Board/Room"));
    Work("Board/Test/Button");
    Work("Board/Door/Button");
    EXPECT_TRUE(IsThere("Board/Room") && IsThere("Quiz/Off")) << "the laser meets nothing but questions";

    // Ending the headset's session must not count as taking the headset off, which would bring the
    // shop window back.
    XRManager::The().StopXR();
    world.Run(1);
    EXPECT_FALSE(IsThere("ShopWindow")) << "the viewer is back at the screen";
}

TEST_F(PlacedComponentsTest, ThingsGoAlongWithTheHeadAndMarksWearTheEditionsPicture) {
    Object& head = Camera::Main()->GetObject();
    // Turning the head by 90 degrees makes its forward direction (1, 0, 0). Glasses have to be one
    // unit ahead of the head within a tenth of a second; for Cockpit only the direction is
    // compared, and 0.99 allows about 8 degrees.
    head.SetRotation(Euler(0, 90, 0));
    world.Run(0.1);
    EXPECT_LT(glm::distance(At("Glasses").Position(), head.Position() + head.Forward()), 0.01f);
    EXPECT_GT(glm::dot(At("Cockpit").Forward(), head.Forward()), 0.99f);

    Record hotspot;
    // The template is chosen by this skin id. What comes back is called at once with an id and a
    // parent, and builds the mark below Hall.
    hotspot.Set("skinid", "ht_museum");
    auto& mark = *HotspotSelector::GetHotspotTemplate(hotspot, HotspotType::Normal)("Point01", At("Hall"))
                      .GetObject()
                      .GetBelow<HotspotMark>();
    // One side reaching its measure is enough, either a width of 80 or a height of 60. The wait is
    // needed because the picture comes later than the mark.
    EXPECT_TRUE(StandUntil(world, [&] { return mark.Disc().Size().x == 80 || mark.Disc().Size().y == 60; }));
}

TEST_F(PlacedComponentsTest, TheMenuHasTheEditionsRowsAndGallery) {
    // The tie holds references to the grid's static settings, while the tuple made from it holds
    // copies. Assigning the copies to the tie at the end writes the old values back, so later
    // tests find the usual grid. The checks in between are EXPECTs, which do not leave the test
    // early and skip that.
    auto grid = std::tie(CardGrid::gridCards, CardGrid::gridColumns, CardGrid::gridOrder, CardGrid::gridAngles,
                         CardGrid::gridRotationCorrection, CardGrid::gridRowHeight, CardGrid::gridPagingPosition);
    const auto usual = std::apply([](auto&... parts) { return std::tuple(parts...); }, grid);
    // Thirteen tours are one more than the largest page expected here, so the number of cards is
    // set by the layout and not by a lack of tours.
    for (int i = 0; i < 13; i++) Store(fmt::format("tour {}", i), "Tour");
    // What a message to the edition should lead to: how many cards a page shows and in how many
    // columns. 8 cards in 4 columns are two rows, 9 in 3 are three.
    struct Layout {
        const char* name;
        size_t cards, columns;
    };
    for (auto [name, cards, columns] : {Layout{"none", 8, 4}, {"rows", 12, 6}, {"wall", 9, 3}, {"fan", 12, 6}}) {
        app.onMessage(name);
        OpenMenu("Storage");
        EXPECT_TRUE(world.StepUntil([&] { return Cards().size() == cards; })) << name << ": " << Cards().size();
        // Columns are counted as the different x positions of the cards. Rounding to whole numbers
        // keeps tiny differences between rows from counting as further columns.
        std::set<long> found;
        for (auto* card : Cards()) found.insert(std::lround(card->GetObject().LocalPosition().x));
        EXPECT_EQ(found.size(), columns) << name;
    }
    for (bool on : {true, false}) {
        preferences.enableGallery.Set(on);
        EXPECT_EQ(IsThere("Gallery"), on);
    }
    grid = usual;
}

/// These components stand on objects that an event of the edition shows, and begin only then.
struct PlacedLabTest : PlacedComponentsTest {
    // Fires the event that shows the lab and gives its components a moment to begin. Whatever they
    // should find at their start, such as a file or a setting, has to be prepared before this
    // call.
    void Enter() {
        app.buttonEventA(true);
        world.Run(0.2);
    }
};

TEST_F(PlacedLabTest, ProbesTellWhatTheySee) {
    // Set before Enter so that the probes find it when they begin.
    LumoraConfig::Get().useDebugX = true;
    Enter();
    Object& box = At("Lab/Box");
    box.SetPosition({1, 0, 2});
    box.SetRotation(Euler(0, 90, 0));
    world.Run(1);
    EXPECT_EQ(Probe("Places"), "Box  [WP] (1.00, 0.00, 2.00)");
    // Two texts are joined into one comparison: "60.00 FPS" from Rate and "No controller" from
    // Sticks.
    EXPECT_EQ(Probe("Rate") + Probe("Sticks"), "60.00 FPSNo controller");
    EXPECT_HAS(Probe("Guides"), "Connection Status: No connections");
    // The box was moved and turned above and is now hidden, which accounts for the three log lines
    // about a new rotation, a new position and a changed active state.
    box.SetActive(false);
    app.buttonEventB(true);
    world.Step();
    for (auto* line : {"Box rotation has changed! New rotation: (0.00, 90.00, 0.00)",
                       "New position for Box: (1.00, 0.00, 2.00)", "Object Box active state changed to: False",
                       "-- VERDICT: ", "HS == hotspot[0] 'Box'", "Generated Sudoku Puzzle:\n"})
        EXPECT_TRUE(world.Logged(line)) << line;
    // The two spaces and the dash matter: the tree has to list the component beneath the object
    // that carries it.
    EXPECT_NE(ReadFile(Folders::Data() / "DebugTree.txt")->find("  Screen\n    - RemoteScreenLoader"),
              std::string::npos);
    // These two lines and the file after them come from work that takes time, so they are waited
    // for, unlike the lines above, which have to be there after a single step.
    for (auto* line : {"[DebugMedia] AutoStart: True", "[AudioLevelMeter] === Measurement complete ==="})
        EXPECT_TRUE(world.StepUntil([&] { return world.Logged(line); })) << line;
    EXPECT_TRUE(world.StepUntil(
        [] { return std::filesystem::exists(Path(StorageManager::preferredStoragePath) / "output.csv"); }));
}

TEST_F(PlacedLabTest, TheUsersOwnPictureStandsInTheEditionsPlace) {
    Path own = content / "remotescreen.jpg";
    // Gives the size of the picture, or zero while there is no picture or no texture yet. It can
    // therefore be asked from the start, before anything has loaded.
    auto shape = [] {
        Object* picture = At("Board/Lab/Screen").Child("Picture");
        return picture && picture->Get<ImageView>()->GetTexture() ? picture->Get<Rectangle>()->Size() : glm::vec2(0);
    };
    // The damaged file is there before the loader begins. The loader has to fall back to the
    // edition's picture, recognised by its size of 160 by 40.
    WriteFile(own, "damaged");
    Enter();
    EXPECT_TRUE(world.StepUntil([&] { return shape() == glm::vec2(160, 40); }));
    WriteFile(own, EncodePng(Image(8, 8)));
    // Another loader is added so that the file, now a readable square of 8 by 8, is looked at
    // anew. The shown size becomes 90 by 90.
    At("Board/Lab/Screen").Add<RemoteScreenLoader>();
    EXPECT_TRUE(world.StepUntil([&] { return shape() == glm::vec2(90); }));
}

TEST_F(PlacedLabTest, AGuidesToolsOpenAndHoldTheView) {
    Enter();
    RemoteConnections::AddRemoteConnection({.deviceIp = "127.0.0.7"});
    app.AddExitCommandEvents();
    world.Run(0.5);
    EXPECT_TRUE(DialogManager::IsDialogOpen("RemoteSettings"));
    std::string connected;
    // The subscription lasts as long as this variable does. Without a name it would end at once
    // and no address would arrive.
    Subscription hearing = WindowsRemoteSettings::onConnect.Add([&](auto& address, bool) { connected = address; });
    const std::string typed = "Dialogs/Panels/RemoteSettings/Typed/";
    Work(typed + "AutoConnect");
    // The typed address differs from the one of the connection added above, so the result shows
    // which of them was used.
    At(typed + "Address").GetBelow<VRInputField>()->SetText("127.0.0.8");
    Work(typed + "Connect");
    EXPECT_EQ(connected, "127.0.0.8");
    // Leaving the dialog by going back must not be taken for quitting, hence the check that no
    // such line was logged.
    EXPECT_TRUE(DialogManager::GoBack() && !world.Logged("[WindowsRemoteSettings] Quit"));

    // Putting Two in front of One is reported to the session as a click whose parameter is the new
    // order.
    At("Board/Lab/List/Two").SetSiblingIndex(0);
    world.Step();
    EXPECT_EQ(session.clicks.back().parameter, "Two,One");

    // The same event is sent twice and works as a switch. The first time the sound goes to 0 and a
    // reason is shown; the second time the volume is 1 again and the reason is empty.
    for (bool held : {true, false}) {
        app.AddMenuButtonEvents();
        EXPECT_EQ(SoundMixer::Get().masterVolume, held ? 0 : 1);
        EXPECT_EQ(TextAt("Board/Reason").empty(), !held);
    }
}

TEST_F(PlacedLabTest, ToysMove) {
    Enter();
    glm::vec3 start = At("Lab/Railway/Train/Locomotive").Position();
    // Needle and Dial show the same 40 degrees in different ways: Needle turns about the vertical
    // in the scene, Dial about its own z axis.
    NodeState::SetNorth(40);
    world.Run(8);
    EXPECT_GT(glm::distance(At("Lab/Railway/Train/Locomotive").Position(), start), 1);
    EXPECT_GT(glm::dot(At("Lab/Needle").Forward(), Euler(0, 40, 0) * glm::vec3(0, 0, 1)), 0.99f);
    EXPECT_NEAR(EulerAngles(At("Lab/Dial").LocalRotation()).z, 40, 0.1f);
    ClickAt(Camera::Main()->WorldToScreen(At("Lab/Fish").Position()));
    world.Run(0.1);
    EXPECT_EQ(At("Lab/Pond/Bubbles").Position(), At("Lab/Fish/Mouth").Position());
    EXPECT_LT(glm::distance(At("Lab/Piglet").Position(), At("Lab/Sow").Position()), 9);
    // The left controller is given its pose before the laser is chosen, because the compass is
    // expected on a hand.
    script->next.controllers.left.emplace().aim = Pose{{-0.2f, 1.2f, 0.3f}};
    Use(Way::Laser);
    world.Run(1);
    EXPECT_TRUE(IsThere("Lab/Hand/Compass"));
}

TEST_F(PlacedLabTest, WhatOtherDevicesSayActs) {
    // Opens a socket to learn a port number that is free at the moment. The socket closes at the
    // end of the call, so the number can be used by the components.
    auto freePort = [] {
        UdpSocket socket;
        EXPECT_TRUE(socket.Open());
        return socket.Port();
    };
    Object& link = *FindInScene("Link");
    int commands = freePort(), questions = freePort(), bytes = freePort();
    // The ports are set while Link is still off. Its components begin when it is shown, so later
    // changes might not reach them. Server and Client share one port for discovery, Sender and
    // Receiver another for the data.
    link.Child("Server")->Get<NetworkActionServer>()->serverListenPort = commands;
    for (auto* name : {"Server", "Client"}) link.Child(name)->Get<NetworkDiscovery>()->port = questions;
    for (auto* name : {"Sender", "Receiver"}) link.Child(name)->Get<VelaDataStreamComponent>()->port = bytes;
    EXPECT_FALSE(IsThere("Board/Lamp") || IsThere("Board/Bell"));
    link.SetActive(true);
    // The event is sent again on every try, since what is sent before the link stands is lost.
    EXPECT_TRUE(world.StepUntil([&] {
        app.AddSecondaryButtonEvents();
        return IsThere("Board/Lamp") && IsThere("Board/Bell");
    }));
}

/// Encoders and decoders of the same streams on one device, with a microphone that hears nothing.
struct PlacedStreamsTest : TestDisplay, PlacedComponentsTest {
    // This body runs after the base fixtures have been built, so the variable is meant for audio
    // devices opened in the test itself. It is removed afterwards because the environment belongs
    // to the whole process.
    PlacedStreamsTest() { setenv("SDL_AUDIODRIVER", "dummy", true); }
    ~PlacedStreamsTest() override { unsetenv("SDL_AUDIODRIVER"); }
    // True once a child named Board has a picture with a texture. It is asked repeatedly while the
    // child may not exist yet, so each missing part simply gives false.
    static bool IsShownOn(std::string_view path) {
        Object* board = At(path).Child("Board");
        return board && board->Get<Picture>() && board->Get<Picture>()->GetTexture();
    }
};

TEST_F(PlacedStreamsTest, WhatIsSentIsSeenWhenAnotherDeviceSendsItBack) {
    BothEnds ends(world);
    auto& places = ends.server.GetObject().Add<StreamedViews>(ends.server).Views();
    // The server returns the bytes it receives. This is what lets encoders and decoders on the
    // same device work through a real connection.
    ends.server.onReceivedByteDataEvent.Add(ends.server, [&](auto& data, auto&) { ends.server.SendToOthers(data); });
    app.onMessage("stream");
    world.Step();
    app.buttonEventX();
    // The finger is never lifted, so its place stays the same however long the streams take to
    // arrive.
    world.input.TouchDown(0, {320, 360});
    // Each entry is waited for in turn, and its name is printed if it does not come.
    const std::pair<const char*, std::function<bool()>> all[] = {
        {"the link", [] { return Probe("State").find("Is Connected: True") != std::string::npos; }},
        {"a letter", [] { return IsThere("Board/Curtain"); }},
        {"a finger",
         [] { return IsThere("Board/Finger") && At("Board/Finger").Get<Rectangle>()->Position().x < -100; }},
        {"a picture", [] { return IsShownOn("Stream/Screen"); }},
        {"points", [] { return At("Stream/Cloud").Get<VelaPCStreamDecoder>()->SeenBy().farPlane > 0; }},
        {"a place", [&] {
             // Queued anew each time the question is asked, so it does not matter if an early one
             // is missed. The position alone is sent, and it has to arrive exactly.
             places.Enqueue({7, VelaNetworkTransformSyncType::PositionOnly, {1, 2, 3}, {1, 0, 0, 0}, {}, {}});
             return At("Stream/Ball").Position() == glm::vec3(1, 2, 3);
         }}};
    for (auto& [name, isSeen] : all) EXPECT_TRUE(world.StepUntil(isSeen)) << name;

    auto& view = ends.client.GetObject().Add<GameViewEncoder>();
    view.onDataByteReadyEvent.Add(view, [](auto&) {});
    app.onMessage("mirror");
    EXPECT_TRUE(world.StepUntil([] { return IsShownOn("Glass"); }));
    EXPECT_TRUE(world.StepUntil([&] { return ends.client.IsConnected(); })) << "the link has opened anew";
}

TEST_F(PlacedComponentsTest, WhatIsHiddenAtFirstIsShownByAnEvent) {
    // The greatest opacity of all the parts, so 0 proves that none of them can be seen. Pig is
    // there but transparent, whereas Help is not there at all until the event.
    auto opacity = [] {
        float most = 0;
        for (auto* part : At("Pig").GetAllBelow<MeshRenderer>())
            if (part->material) most = std::max(most, part->material->GetVector("_Colour").a);
        return most;
    };
    EXPECT_EQ(opacity(), 0);
    EXPECT_FALSE(IsThere("Help"));
    ControllerButtons::onTripleClick();
    world.Run(1);
    EXPECT_EQ(opacity(), 1);
    EXPECT_TRUE(IsThere("Help"));
}

} // namespace
} // namespace lumora
