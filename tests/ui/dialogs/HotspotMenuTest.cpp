/*
 * Checks the menu of a tour's places: its pages, titles and marks, its buttons and what makes it
 * close. The tests add nodes to a plain tour, open "TourDialog" and work it by pointer, key or a
 * repeated click from the session. As the navigator, the fixture writes every journey into `heard`
 * and does not travel. Nodes, and the viewer's place among them, must be set up before the menu
 * opens, which fills the list from them.
 */
#include "foundation/ports/Quiz.h"
#include "state/tour/Navigator.h"
#include "support/PlainTour.h"
#include "support/ShownNode.h"
#include "ui/InterfaceWorld.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {
namespace {

const std::string menu = "Dialogs/Panels/TourDialog", pages = menu + "/Footer/Pages";

struct HotspotMenuTest : InterfaceWorld, Navigator {
    HotspotMenuTest() {
        PlugIn();
        DialogManager::Build();
    }
    void OpenPanorama(std::string_view nodeId, std::string_view, bool) override { heard += std::string(nodeId) + " "; }
    void RestartTour() override { heard += "restart "; }
    void ShowMenu(bool) override { heard += "tours "; }

    // Numbers start at 1, so node "n3" is called "Room 3".
    void AddPlaces(int count) {
        for (int i = 1; i <= count; i++)
            tour.AddNode(fmt::format("n{}", i), {}, {{"userdata_title", fmt::format("Room {}", i)}});
    }
    void Open() {
        Dialogs::Get().ShowDialog("TourDialog", {}, {});
        world.Run(0.3);
    }
    static std::string Place(int slot) { return fmt::format("{}/List/Place{}", menu, slot); }
    /// The entries of the current page.
    static std::string Listed() {
        // Rows without a place cannot be pressed and are left out. A star marks the chosen one, as
        // in "Hall,b*,".
        std::string names;
        for (VRButton* button : At(menu + "/List").GetAllBelow<VRButton>())
            if (button->Interactable()) names += button->buttonText->Text() + (button->Chosen() ? "*," : ",");
        return names;
    }

    PlainTour tour;
    std::string heard;
};

using HotspotMenuInEveryWay = InEveryWay<HotspotMenuTest>;
INSTANTIATE_TEST_SUITE_P(, HotspotMenuInEveryWay, everyWay);

TEST_P(HotspotMenuInEveryWay, LeadsToAPlaceOnAnotherPageAndOutOfTheTour) {
    // A page holds ten places, so the eleventh stands alone on the second.
    AddPlaces(11);
    Open();
    EXPECT_EQ(TextAt(pages + "/Page"), "1 of 2");
    Work(pages + "/Next");
    EXPECT_EQ(TextAt(pages + "/Page"), "2 of 2");
    EXPECT_EQ(Listed(), "Room 11,");
    for (auto& button : {Place(1), menu + "/Footer/StartAgain", menu + "/Footer/AllTours", menu + "/Header/Close"}) {
        // In the first round the menu is still open and stays on page 2, so its first row leads to
        // n11. The other rounds open it afresh.
        Open();
        Work(button);
        EXPECT_FALSE(IsThere(menu)) << button;
    }
    EXPECT_EQ(heard, "n11 restart tours ");
}

TEST_F(HotspotMenuTest, AsksBeforeAQuizLosesItsAnswers) {
    // Plugged in as the quiz in use, it always claims to have answers to lose. Without it,
    // "StartAgain" restarts at once.
    struct : Quiz {
        bool HasAnswersToLose() const override { return true; }
    } quiz;
    quiz.PlugIn();
    AddPlaces(2);
    auto startAgain = [&] {
        Open();
        Work(menu + "/Footer/StartAgain");
        // The question takes the menu's place, so the two are not open together.
        EXPECT_TRUE(DialogManager::IsDialogOpen("StartAgain") && !DialogManager::IsDialogOpen("TourDialog"));
    };
    startAgain();
    ASSERT_EQ(session.clicks.size(), 1u) << "the menu of those who are led closes, too";
    EXPECT_EQ(session.clicks[0].method, "HideMenu");
    // Enter must not pick the button that throws the answers away.
    Press(Key::Enter);
    EXPECT_EQ(heard, "") << "a hasty key";
    startAgain();
    Work("Dialogs/Panels/StartAgain/Buttons/StartAgain");
    EXPECT_EQ(heard, "restart ");
    startAgain();
    EventManager::onResetTour();
    EXPECT_FALSE(DialogManager::IsDialogOpen("StartAgain")) << "it would mean another tour";
}

TEST_F(HotspotMenuTest, DarkensAPanelThatLooksOutBelowIt) {
    AddPlaces(2);
    auto darkness = [] { return At("Dialogs/Panels/Veil").Get<CanvasGroup>()->alpha; };
    Rectangle& canvas = PanelCanvas::Create("Behind", Look::ScreenOrder::Tour);
    // The strip reaches from -275 to -195, below a menu with two places.
    Look::AddPanel(Rectangle::Create("Strip", canvas).SetSizeOffset({1000, 80}).SetPosition({0, -235}));
    Open();
    world.Run(0.5);
    EXPECT_EQ(darkness(), 0) << "a menu with more places would reach the strip";
    float lowerEdge = -At(menu).Get<Rectangle>()->Size().y / 2;
    // Centred on the menu's lower edge, the panel has 50 units hidden behind the menu and 50
    // looking out below it.
    Look::AddPanel(Rectangle::Create("Panel", canvas).SetSizeOffset({300, 100}).SetPosition({0, lowerEdge}));
    world.Run(0.5);
    EXPECT_EQ(darkness(), 1) << "its words would run into those of the panel";
}

TEST_F(HotspotMenuTest, StandsAboveAGuidesToolsFromItsFirstOpeningOn) {
    AddPlaces(10);
    // Claimed before the menu has ever been opened, since the first layout already has to respect
    // it.
    ScreenEdges::Take({0, 0.2f});
    Rectangle& tools = PanelCanvas::Create("Tools", Look::ScreenOrder::Remote);
    Look::AddPanel(Rectangle::Create("Bar", tools).Pin({0.5f, 0}, {0, 24}, {800, 116}));
    Open();
    world.Run(0.5);
    EXPECT_EQ(At("Dialogs/Panels/Veil").Get<CanvasGroup>()->alpha, 0) << "it covers none of them";
    // The claim is kept outside the fixture and must be given back for later tests.
    ScreenEdges::Take({0, 0});
}

TEST_F(HotspotMenuTest, NamesPlacesAndMarksWhereTheViewerIsAndWas) {
    tour.AddNode("a", {}, {{"userdata_title", "Hall"}});
    // A missing title gives the bare id, "b", while an empty one gives "Node c".
    tour.AddNode("b", {});
    tour.AddNode("c", {}, {{"userdata_title", ""}});
    TourState::open.tourDict.Set("start_title", "Hall");
    StandIn("b");
    TourState::SetTour(Address::OfTour("file:///Lumora/Autostart/pano.xml"));
    // Marks the first two nodes as visited. The viewer stands in the second, which therefore shows
    // no tick.
    for (int set : {0, 1}) TourState::AddVisited(TourState::currentTourXml, set);
    Customization::Get().appSettings.menuDisabledOnAutostart = true;
    Open();
    EXPECT_EQ(Listed(), "Hall,b*,Node c,");
    EXPECT_EQ(TextAt(menu + "/Header/Names/Tour"), "Hall") << "the tour has no title";
    // The three icons joined together must equal a single tick, so one row has it and the other
    // two are empty.
    EXPECT_EQ(TextAt(Place(1) + "/Icon") + TextAt(Place(2) + "/Icon") + TextAt(Place(3) + "/Icon"), Look::Icon::tick);
    EXPECT_FALSE(IsThere(pages));
    // The address lies in the autostart folder and the setting above turns the menu of tours off
    // there, so there is nothing to return to.
    EXPECT_FALSE(IsThere(menu + "/Footer/AllTours"));
    Work(Place(2));
    EXPECT_EQ(heard, "") << "it is shown already";
}

TEST_F(HotspotMenuTest, NamesATourWithoutAnyTitlesAfterItsFolder) {
    tour.AddNode("a", {});
    StandIn("a");
    // The folder's name is decoded, so "%20" becomes a space.
    TourState::SetTour(Address::OfTour("https://example.org/Old%20mill/pano.xml"));
    Open();
    EXPECT_EQ(TextAt(menu + "/Header/Names/Tour"), "Old mill");
}

TEST_F(HotspotMenuTest, NearlyFillsAnUprightWindow) {
    AddPlaces(3);
    Display::Resize(400, 700);
    Open();
    auto corners = At(menu).Get<Rectangle>()->WorldCorners();
    // The window is 400 wide. The menu has to use more than 350 of it without leaving it on the
    // left.
    EXPECT_GT(corners[0].x, 0);
    EXPECT_GT(corners[2].x - corners[0].x, 350);
}

TEST_F(HotspotMenuTest, ArrowsBeginWhereTheViewerIs) {
    AddPlaces(10);
    StandIn("n2");
    Open();
    EXPECT_FALSE(IsThere(pages));
    // Arrow keys also turn a flat view, so the head's rotation is compared to show that the open
    // menu keeps them to itself.
    glm::quat view = rig.head->Rotation();
    for (Key key : {Key::Down, Key::Down, Key::Right, Key::Enter}) Press(key);
    EXPECT_EQ(heard, "n8 ");
    EXPECT_EQ(rig.head->Rotation(), view);
}

TEST_F(HotspotMenuTest, PagesGoRoundAndTurnOnOtherDevicesToo) {
    AddPlaces(21);
    Open();
    glm::vec3 place = At(pages + "/Previous").Position();
    // From page 1 of 3 the way back goes round to the last page. That page has a single place, yet
    // the button must not move away from under the pointer.
    Work(pages + "/Previous");
    EXPECT_EQ(TextAt(pages + "/Page"), "3 of 3");
    EXPECT_EQ(At(pages + "/Previous").Position(), place);
    MethodTable::Call(At(Place(10)), "VRButton", "OnClicked");
    EXPECT_EQ(heard, "") << "a row without a place";
    Work(pages + "/Next");
    EXPECT_EQ(TextAt(pages + "/Page"), "1 of 3");

    // The two page buttons were recorded, but not the direct call on the empty row. Repeating the
    // second click turns one page further.
    ASSERT_EQ(session.clicks.size(), 2);
    EXPECT_EQ(session.clicks[1].description, "AppButton");
    EXPECT_TRUE(session.Repeat(session.clicks[1]));
    EXPECT_EQ(TextAt(pages + "/Page"), "2 of 3");
}

TEST_F(HotspotMenuTest, GoesWithAClickBesideItAndWhenTheViewerWalksOn) {
    AddPlaces(2);
    Open();
    // A click on the menu's own header must neither close it nor be recorded, hence the single
    // click counted below.
    Click(At(menu + "/Header/Names"));
    EXPECT_TRUE(DialogManager::IsDialogOpen("TourDialog"));
    ClickAt({50, 50});
    EXPECT_FALSE(DialogManager::IsDialogOpen("TourDialog"));
    Open();
    ASSERT_EQ(session.clicks.size(), 1u) << "a guide's click";
    EXPECT_TRUE(session.Repeat(session.clicks[0]));
    EXPECT_FALSE(DialogManager::IsDialogOpen("TourDialog"));
    Open();
    EventManager::onTourBeforeNodeChanged("n2", "");
    EXPECT_FALSE(DialogManager::IsDialogOpen("TourDialog"));
}

} // namespace
} // namespace lumora
