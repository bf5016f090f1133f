#include "tour/FirstView.h"

#include "hotspots/HotspotVR.h"
#include "hotspots/areas/PolygonMesh.h"
#include "hotspots/marks/HotspotMark.h"
#include "media/overlays/MediaOverlay.h"
#include "skin/ScreenRoom.h"
#include "skin/SkinWorld.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeObjects.h"
#include "support/PlainTour.h"
#include "support/ShownNode.h"
#include "support/TestDisplay.h"
#include "ui/InterfaceWorld.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {
namespace {

const std::string place = "FirstView/Signs/Place", hint = "FirstView/Signs/Hint",
                  menuButton = "FirstView/Controls/MenuButton";

struct FirstViewTest : InterfaceWorld {
    FirstViewTest() {
        TourState::open.tourDict.Set("tour_title", "Lighthouse Point");
        tour.AddNode("a", {}, {{"userdata_title", "Cliff path"}});
        tour.AddNode("b", {}, {{"userdata_title", "Lamp room"}});
        tour.AddNode("nameless", {});
        StandIn("a");
        FirstView::Build();
    }
    ~FirstViewTest() override { SkinLoadState::ResetSkin(); }
    /// Whether the object at this path is visible after this many seconds.
    bool Seen(const std::string& path, double seconds) {
        world.Run(seconds);
        return IsThere(path) && CanvasGroup::On(At(path)).alpha > 0;
    }
    /// Adds a mark behind the viewer.
    void AddMark(bool white) {
        Object& object = Object::Create(white ? "White" : "Dark");
        object.Add<HotspotVR>();
        Object& visual = Object::Create("Visual", object);
        visual.SetLocalPosition({0, 0, -5});
        HotspotMark::Create(visual, {.white = white});
        NodeObjects::Place(object);
    }
    /// Adds an area that ends this high, in degrees.
    PolygonMesh& AddArea(float top) {
        Object& area = Object::Create("Area");
        area.Add<HotspotVR>();
        auto& shape = PolygonMesh::Create(area, PolygonGeometry({{top, 5}, {top, -5}, {top - 3, -5}, {top - 3, 5}}, 5));
        NodeObjects::Place(area);
        return shape;
    }
    PlainTour tour;
};

TEST_F(FirstViewTest, EachPlaceIsNamedForAMoment) {
    EXPECT_TRUE(Seen(place, 3.5));
    EXPECT_FALSE(Seen(place, 1.5));
    StandIn("b");
    EXPECT_TRUE(Seen(place, 0.5));
    EXPECT_EQ(TextAt(place + "/Name"), "Lamp room");
    StandIn("nameless");
    EXPECT_FALSE(Seen(place, 0.1));
}

TEST_F(FirstViewTest, ALongNameMakesRoomForTheButtonAndTheScoreInANarrowWindow) {
    Display::Resize(420, 800);
    tour.AddNode("long", {}, {{"userdata_title", "The long gallery behind the lamp room of the old lighthouse"}});
    auto corners = [](const std::string& path) { return At(path).Get<Rectangle>()->WorldCorners(); };
    for (auto* node : {"b", "long"}) {
        StandIn(node);
        EXPECT_TRUE(Seen(place, 0.5));
        bool isBelow = corners(place)[2].y < corners(menuButton)[0].y;
        EXPECT_EQ(isBelow, node == std::string_view("long"));
        EXPECT_LT(corners(place)[2].x, isBelow ? 420 : 210);
    }
}

TEST_F(FirstViewTest, TheHintGoesOnceTheViewerHasTurnedAndOpenedAMark) {
    EXPECT_FALSE(Seen(hint, 1.4));
    EXPECT_TRUE(Seen(hint, 0.5));
    EXPECT_TRUE(pointers.AllAt({640, 50}).empty()) << "the view can be dragged through it";
    EventManager::onTourBeforeNodeChanged("b", "");
    rig.rig->SetRotation(Euler(0, 90, 0));
    EXPECT_TRUE(Seen(hint, 2)) << "the new place has turned the view, not the viewer";
    rig.offset->SetLocalRotation(Euler(0, 35, 0));
    EXPECT_FALSE(Seen(hint, 1));
}

TEST_F(FirstViewTest, TheHintHidesNoMark) {
    AddMark(true);
    constexpr float low = 50;
    NodeObjects::panoObjects.back()->Child("Visual")->SetPosition(Camera::Main()->ScreenToWorld({700, low}, 5));
    for (float top : {-17.5f, -10.0f}) AddArea(top); // among all of them is no room
    EXPECT_TRUE(Seen(hint, 2));
    EXPECT_GT(At(hint).Get<Rectangle>()->WorldCorners()[0].y, low + 28);
}

TEST_F(FirstViewTest, TheHintHidesNoSmallArea) {
    auto& shape = AddArea(-25);
    EXPECT_TRUE(Seen(hint, 2));
    EXPECT_GT(At(hint).Get<Rectangle>()->WorldCorners()[0].y, Camera::Main()->WorldToScreen(shape.Middle()).y + 28);
}

TEST_F(FirstViewTest, TheHintCallsNoMarkWhiteThatHasAPictureOfItsOwn) {
    AddMark(true);
    auto& mark = *NodeObjects::panoObjects.back()->GetBelow<HotspotMark>();
    mark.WearPicture({40, 40}, Rectangle::Create("Picture", mark.Disc()));
    EXPECT_TRUE(Seen(hint, 5));
    EXPECT_TRUE(IsThere(hint + "/Areas") && !IsThere(hint + "/WhiteMarks"));
}

TEST_F(FirstViewTest, TheHintDoesNotStayForEver) {
    AddMark(false);
    EXPECT_TRUE(Seen(hint, 21));
    EXPECT_TRUE(IsThere(hint + "/DarkMarks") && !IsThere(hint + "/WhiteMarks")) << "it tells only of what is there";
    EXPECT_FALSE(Seen(hint, 1.5));
    FirstView::The().ShowHintAgain();
    EXPECT_TRUE(Seen(hint, 2)) << "for the next visitor";
}

TEST_F(FirstViewTest, ATourMayDoWithoutTheMenuOrBringItsOwnSigns) {
    EXPECT_TRUE(Seen(menuButton, 0.1));
    preferences.popupMenu.SetFor(Scope::Pano, false);
    EXPECT_FALSE(Seen(menuButton, 0.1));
    SkinLoadState::MarkSkinLoadSettled(true);
    EXPECT_FALSE(Seen(place, 0.1));
}

TEST_F(FirstViewTest, TheWayToTheMenuMakesRoomForASkinsControls) {
    SkinGlobals::Build();
    SkinLoader::Load(
        {.xml = fmt::format(
             "<skin><elements>{}{}</elements></skin>",
             SkinWorld::Xml("tint", "rectangle",
                            "<backgroundenabled>1</backgroundenabled><width>1280</width><height>720</height>"),
             SkinWorld::Xml(
                 "bar", "rectangle",
                 "<backgroundenabled>1</backgroundenabled><x>600</x><width>680</width><height>90</height>"))});
    ASSERT_TRUE(world.StepUntil([] { return SkinLoadState::skinLoaded; }));
    EXPECT_TRUE(Seen(menuButton, 2));
    EXPECT_FALSE(Seen(hint, 0.1));
    glm::vec3 upperRight = At(menuButton).Get<Rectangle>()->WorldCorners()[2];
    EXPECT_EQ(upperRight.x, 1280 - 24);
    EXPECT_NEAR(upperRight.y, 720 - 100, 9);
    EXPECT_TRUE(pointers.AllAt(*pointers.MiddleOf(At(menuButton))).at(0).object->GetAbove<FirstView>());

    const Rectangle &button = *At(menuButton).Get<Rectangle>(), &screen = *At("FirstView/Controls").Get<Rectangle>();
    Rectangle& later = Rectangle::Create("Later", Canvas::CreateOnScreen("Others"), glm::vec2(48));
    ScreenRoom::Add(later);
    Rect place{screen.GetObject().ToLocal(button.WorldCorners()[0]), button.Size()};
    EXPECT_FALSE(ScreenRoom(later).IsFree(screen, place)) << "it would cover the button";
    EXPECT_TRUE(ScreenRoom(button).IsFree(screen, place)) << "the button itself may stay";
}

TEST_F(FirstViewTest, TheHintFitsANarrowWindowAndHangsBelowAHeadsetsEyes) {
    Display::Resize(400, 700);
    world.Run(2);
    EXPECT_GT(At(hint).Get<Rectangle>()->WorldCorners()[0].x, 0);
    Use(Way::Laser);
    EXPECT_NEAR(glm::degrees(std::asin(Normalised(At(hint).Position() - rig.head->Position()).y)), -20, 0.1);
}

TEST_F(FirstViewTest, InAHeadsetTheHintTellsHowToClickAndWhereTheMenuIsWithASkinToo) {
    struct Menu : Navigator {
        Menu() { PlugIn(); }
        bool HasMenu() const override { return true; }
    } menu;
    SkinLoadState::MarkSkinLoadSettled(true);
    Use(Way::Laser);
    auto tells = [this](const char* click, const char* menu) {
        EXPECT_TRUE(Seen(hint, 0.5));
        EXPECT_EQ(TextAt(hint + "/Looking/Text"), click);
        EXPECT_EQ(TextAt(hint + "/Menu/Text"), menu);
    };
    tells("Pull the trigger to click", "The menu button opens the menu");
    EXPECT_GT(At(hint).Position().y, rig.head->Position().y) << "a skin has its controls below";
    script->next.controllers.right->primary = script->next.controllers.right->secondary = false;
    tells("Pull the trigger to click", "Button B opens the menu");
    session.status = {.available = true, .joined = true, .following = true};
    world.Run(0.1);
    EXPECT_FALSE(IsThere(hint + "/Menu")) << "while a guide leads, the button does nothing";
    session.status = {};
    tells("Pull the trigger to click", "Button B opens the menu");
    script->next.controllers.right.reset();
    script->next.hands.left.emplace().aim = Pose();
    tells("Pinch thumb and finger to click", "The mark at your feet opens the menu");
    preferences.gazeMode.SetForThisRun(true);
    tells("Look at something for a while to click it", "The mark at your feet opens the menu");
}

TEST_F(FirstViewTest, TheHintComesAgainForWhoeverPutsTheHeadsetOnOnceNothingHidesIt) {
    Use(Way::Laser);
    EXPECT_FALSE(Seen(hint, 22));
    ControllerHandler::panelShown = true;
    ControllerButtons::headsetWornEvent();
    world.Run(22);
    ControllerHandler::panelShown = false;
    Record dark;
    dark.Set("fadeblack", "1");
    auto &document = MediaOverlay::Create("Document", {}, 2, MediaOverlay::Stand::Opened),
         &film = MediaOverlay::Create("Film", dark, 2, MediaOverlay::Stand::Opened);
    Record popsOut;
    popsOut.Set("clickmode", "1");
    auto& picture = MediaOverlay::Create("Picture", popsOut, 2, MediaOverlay::Stand::Pinned);
    picture.GetObject().SetRotation(Euler(0, -120, 0));
    picture.ButtonClick(true);
    for (auto* medium : {&document, &film, &picture}) NodeObjects::Place(medium->GetObject());
    script->next.head->rotation = Euler(0, 120, 0);
    world.Run(22);
    film.Close();
    for (float turn : {0, -120}) {
        script->next.head->rotation = Euler(0, turn, 0);
        world.Run(22);
    }
    script->next.head->rotation = Euler(0, 120, 0);
    EXPECT_TRUE(Seen(hint, 0.5)) << "the document and the picture stay open beside the viewer";
}

struct FirstViewLooks : TestDisplay, FirstViewTest {};

TEST_F(FirstViewLooks, OverAnEvenSky) {
    for (bool white : {true, false}) AddMark(white);
    rig.centre->clearColour = Look::Hex(0x8fa8c8);
    for (int i = 0; i < 5; i++) world.Step(0.5);
    EXPECT_TRUE(LooksLike(Display::Capture(), "first-view", 16, 0.5));
}

} // namespace
} // namespace lumora
