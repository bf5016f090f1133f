#include "skin/logic/SkinActions.h"
#include "skin/pointers/HeardSkin.h"

#include "foundation/ports/Quiz.h"
#include "hotspots/areas/PolygonHandler.h"
#include "skin/logic/ElementTexts.h"
#include "skin/logic/HotspotVariables.h"
#include "skin/pointers/SkinPolygonHandler.h"
#include "skin/pointers/SkinWayOut.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/Navigator.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/dialogs/DialogManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

namespace {

struct SkinPointers : HeardSkin {
    /// A panel of 300 by 200 at the top left, with a key of 100 by 40 at 100, 100.
    void WearPanel(std::initializer_list<const char*> sources) {
        std::string key = Box("key", 100, 100, Notes("key", sources));
        Wear(Box("panel", 0, 0, "<width>300</width><height>200</height>" + Notes("panel", sources) + key));
    }
    const glm::vec2 onKey = Pixel(150, 120), onPanel = Pixel(20, 20), outside = Pixel(900, 600);
};

TEST_F(SkinPointers, AParentStaysHoveredWhileThePointerComesAndGoesWithinIt) {
    WearPanel({"enter", "leave"});
    MoveTo(onKey);
    EXPECT_EQ(Heard(), "key:enter panel:enter ");
    MoveTo(onPanel);
    EXPECT_EQ(Heard(), "key:leave ");
    MoveTo(onKey);
    Element("key").SetVisible(false);
    world.Step();
    EXPECT_EQ(Heard(), "key:enter key:leave ");
    MoveTo(outside);
    EXPECT_EQ(Heard(), "panel:leave ");
}

TEST_F(SkinPointers, WhatIsHiddenAndShownInOneFrameIsHoveredAgain) {
    WearPanel({});
    MoveTo(onKey);
    Element("key").SetVisible(false);
    Element("key").SetVisible(true);
    world.Step();
    EXPECT_TRUE(Element("key").mouseOver);
}

TEST_F(SkinPointers, TwoPointersEnterOnceAndPressTwice) {
    Wear(Box("key", 100, 100, Notes("key", {"enter", "leave", "mousedown"})));
    for (int finger : {0, 1}) {
        world.input.TouchDown(finger, onKey);
        world.Step();
    }
    world.input.TouchUp(0);
    world.Run(0.1);
    EXPECT_EQ(Heard(), "key:enter key:mousedown key:mousedown ");
    EXPECT_TRUE(Element("key").mouseDown);
    world.input.TouchUp(1);
    world.Run(0.1);
    EXPECT_EQ(Heard(), "key:leave ");
    EXPECT_FALSE(Element("key").mouseDown);
}

TEST_F(SkinPointers, PressedIsToldEachFrameAndTheReleaseWhereItHappens) {
    Wear(Box("key", 100, 100, Notes("key", {"pressed", "click"})) + Box("other", 0, 0, Notes("other", {"mouseup"})));
    MoveTo(onKey);
    world.input.Press();
    world.Step();
    MoveTo(onPanel);
    LetGo();
    EXPECT_EQ(Heard(), "key:pressed key:pressed other:mouseup ");
    MoveTo(onKey);
    world.input.Press();
    LetGo();
    EXPECT_EQ(Heard(), "key:pressed key:click ") << "a tap within a frame";
}

TEST_F(SkinPointers, EscapePressesWhatClosesTheTopmostPopUp) {
    auto hides = [](std::string_view id) {
        return fmt::format("<action><source>click</source><type>hide</type><actiontarget>{}</actiontarget></action>",
                           id);
    };
    auto popUp = [](std::string id, int x, const std::string& action) {
        std::string close = id + "_Close";
        return Box(id, x, 100,
                   "<width>300</width><height>200</height>" + Box(close, 0, 0, Notes(close, {"click"}) + action));
    };
    auto curtain = [](std::string_view id, const std::string& closes) {
        return Box(id, 0, 0, "<width>2000</width><height>2000</height>" + Notes(id, {"click"}) + closes);
    };
    std::string shownByVariable = "<logicblock><logicproperty>visible</logicproperty><expression><newvalue>true"
                                  "</newvalue><condition><logictrigger>variable</logictrigger><variablename>heard"
                                  "</variablename><logiccomparison>notequal</logiccomparison><comparevalue>no"
                                  "</comparevalue></condition></expression></logicblock>";
    Wear(curtain("ground", "") + curtain("veil", shownByVariable) + curtain("curtain", hides("$self")) +
         popUp("stays", 600, "") + popUp("covered", 100, hides("covered")) + popUp("top", 100, hides("top")) +
         Box("bar", 900, 100, Notes("bar", {"click"}) + hides("bar") + Box("close_lit", 0, 0)));
    for (const char* pressed : {"bar:click ", "top_Close:click ", "covered_Close:click ", "stays_Close:click ",
                                "curtain:click ", "veil:click "}) {
        EXPECT_TRUE(PressCloseInSkin());
        EXPECT_EQ(Heard(), pressed);
        world.Step();
    }
    EXPECT_FALSE(PressCloseInSkin()) << "what does not close must not keep a viewer from the menu";
    Element("top").SetVisible(true);
    Rectangle::Create("List", PanelCanvas::Create("Tools", Look::ScreenOrder::Remote)).Fill().GetObject().Add<Plate>();
    world.Step();
    EXPECT_TRUE(PressCloseInSkin()) << "also when the player's own tools cover the cross";
}

TEST_F(SkinPointers, EscapeClosesAPopUpWhoseBackgroundServesThemAll) {
    auto when = [](std::string_view variable) {
        return fmt::format("<expression><newvalue>true</newvalue><condition><logictrigger>variable</logictrigger>"
                           "<variablename>{}</variablename><logiccomparison>equal</logiccomparison><comparevalue>true"
                           "</comparevalue></condition></expression>",
                           variable);
    };
    // The variable that the background follows says whether any pop-up is open. A click closes each of them.
    std::string closes = "<action><source>click</source><type>setvariablevalue</type><actiontarget>page</actiontarget>"
                         "<actionvalue>0</actionvalue><actionvalue2>false</actionvalue2></action>";
    std::string hidden =
        Replace(Box("tint", 0, 0,
                    "<width>2000</width><height>2000</height>" + closes +
                        "<logicblock><logicproperty>visible</logicproperty>" + when("any") + "</logicblock>"),
                "<visible>1", "<visible>0");
    SkinWorld::Wear(hidden, "<variable><name>page</name><type>boolean</type><initvalue>true</initvalue></variable>"
                            "<variable><name>any</name><type>boolean</type><initvalue>false</initvalue><logicblock>" +
                                when("page") + "</logicblock></variable>");
    EXPECT_TRUE(Element("tint").GetObject().ActiveInScene());
    EXPECT_TRUE(PressCloseInSkin());
    world.Step();
    EXPECT_FALSE(Element("tint").GetObject().ActiveInScene());
    EXPECT_FALSE(PressCloseInSkin());
}

TEST_F(SkinPointers, WhatClosesAPanelIsInEveryWindowAndBesideThePlayersTools) {
    Wear(Box("panel", 0, 0,
             "<anchor>4</anchor><width>1000</width><height>600</height>" +
                 Box("close", 880, 20, Notes("x", {"click"}))) +
         Box("drawer", -900, 100, "<width>880</width>" + Box("close_drawer", 0, 0, Notes("y", {"click"}))));
    for (glm::ivec2 size : {glm::ivec2(1280, 720), {600, 1000}, {800, 600}})
        for (glm::vec2 taken : {glm::vec2(0), {0.3f, 0.1f}}) {
            Display::Resize(size.x, size.y);
            ScreenEdges::Take(taken);
            world.Run(0.2);
            auto close = Element("close").posTransform->WorldCorners();
            EXPECT_TRUE(close[0].x > 0 && close[0].y > taken.y * float(size.y)) << size.x;
            EXPECT_TRUE(close[2].x < (1 - taken.x) * float(size.x) && close[2].y < float(size.y)) << size.x;
            EXPECT_LT(Element("drawer").posTransform->WorldCorners()[2].x, 0) << "it is shut";
        }
    ScreenEdges::Take({0, 0});
}

TEST_F(SkinPointers, InAHeadsetWhatHasLeftTheScreenIsGone) {
    Use(Way::Laser);
    Wear(Box("here", 100, 100) + Box("gone", -300, 100));
    world.Run(0.2);
    auto isThere = [&](const char* id) {
        glm::vec3 middle = Element(id).scaleTransform->GetObject().Position();
        auto hits = pointers.AllAt(Camera::Main()->WorldToScreen(middle));
        return std::ranges::any_of(
            hits, [&](auto& hit) { return hit.object->template GetAbove<SkinElement>() == &Element(id); });
    };
    EXPECT_TRUE(isThere("here"));
    EXPECT_FALSE(isThere("gone"));
}

TEST_F(SkinPointers, APanelThatOpensDuringAQuestionLiesBeforeIt) {
    struct Asking : Quiz {
        Asking() { PlugIn(); }
        bool IsQuestionOpen() const override { return true; }
    } asking;
    Wear(Box("panel", 100, 100, "<width>400</width><height>300</height>" + Box("close", 0, 0, Notes("x", {"click"}))));
    Element("panel").SetVisible(false);
    world.Run(0.1);
    const Canvas& canvas = Canvas::Of(Element("panel").GetObject())->Outermost();
    EXPECT_EQ(canvas.sortingLayer, SortingLayer::Skin);
    Element("panel").SetVisible(true);
    world.Run(0.1);
    EXPECT_TRUE(canvas.sortingLayer == SortingLayer::GUI && canvas.order > Look::ScreenOrder::Question);
}

TEST_F(SkinPointers, EscapeClosesACardThatAMarkHasOpenedInItself) {
    std::string toggles = "<action><source>click</source><type>tooglevisible</type><actiontarget>card</actiontarget>"
                          "</action>";
    std::string card = Replace(Box("card", 0, 60), "<visible>1", "<visible>0");
    Wear(Box("mark", 100, 100, toggles + Box("icon", 0, 0) + card));
    EXPECT_FALSE(PressCloseInSkin());
    for (int time = 0; time < 2; time++) {
        ClickAt(Pixel(110, 110));
        EXPECT_TRUE(Element("card").GetObject().ActiveInScene());
        EXPECT_TRUE(PressCloseInSkin());
        EXPECT_FALSE(Element("card").GetObject().ActiveInScene());
        EXPECT_FALSE(PressCloseInSkin());
        world.Run(1);
    }
}

TEST_F(SkinPointers, TheToursMenuGivesWayToWhatIsClickedBesideIt) {
    DialogManager::Build();
    Wear(Box("key", 0, 0, Notes("key", {"click"})));
    Dialogs::Get().ShowDialog("TourDialog", {}, {});
    world.Run(0.3);
    ClickAt(onPanel);
    EXPECT_EQ(Heard(), "key:click ");
    EXPECT_FALSE(DialogManager::IsDialogOpen("TourDialog"));
}

TEST_F(SkinPointers, TwoClicksAreADoubleClickWhenTheyAreQuickAndNear) {
    Wear(Box("key", 100, 100, Notes("key", {"doubleclick"})));
    struct Case {
        double pause;
        float apart;
        const char* heard;
    };
    for (auto [pause, apart, expected] : {Case{0.6, 19, "key:doubleclick "}, Case{0.7, 0, ""}, Case{0.1, 21, ""}}) {
        world.Run(1);
        ClickAt(onKey);
        world.Run(pause);
        ClickAt(onKey + glm::vec2(apart, 0));
        EXPECT_EQ(Heard(), expected) << pause << " " << apart;
    }
    world.Run(1);
    for (int click = 0; click < 3; click++) ClickAt(onKey);
    EXPECT_EQ(Heard(), "key:doubleclick ");
}

TEST_F(SkinPointers, AClickIsRepeatedOnOtherDevicesAndNotSentBack) {
    WearPanel({"click"});
    ClickAt(onKey);
    EXPECT_EQ(Heard(), "key:click panel:click ");
    ASSERT_EQ(session.clicks.size(), 1u);
    EXPECT_TRUE(session.Repeat(session.clicks[0]));
    EXPECT_EQ(Heard(), "key:click panel:click ");
    EXPECT_EQ(session.clicks.size(), 1u);
}

TEST_F(SkinPointers, AClickOnWhatShowsOnlyUnderThisPointerIsRepeatedWhereItIsHidden) {
    Wear(Box("bar", 100, 100, Notes("bar", {"click"}) + Box("lit cross", 0, 0)));
    ClickAt(onKey);
    EXPECT_EQ(Heard(), "bar:click ");
    Element("lit cross").SetVisible(false);
    ASSERT_EQ(session.clicks.size(), 1u);
    EXPECT_TRUE(session.Repeat(session.clicks[0]));
    EXPECT_EQ(Heard(), "bar:click ");
}

TEST_F(SkinPointers, WhatAClickClicksIsClickedOnceOnOtherDevicesToo) {
    Wear(Box("key", 100, 100,
             "<action><source>click</source><type>triggerclick</type><actiontarget>other</actiontarget></action>") +
         Box("other", 0, 0, Notes("other", {"click"})));
    ClickAt(onKey);
    EXPECT_EQ(Heard(), "other:click ");
    ASSERT_EQ(session.clicks.size(), 1u);
    EXPECT_TRUE(session.Repeat(session.clicks[0]));
    EXPECT_EQ(Heard(), "other:click ");
}

TEST_F(SkinPointers, WhatANewNodeClicksIsLeftToEachDevice) {
    Wear(Xml("start", "container",
             "<action><source>nodechanged</source><type>triggerclick</type><actiontarget>other</actiontarget></"
             "action>") +
         Box("other", 0, 0, Notes("other", {"click"})));
    SkinEvents::InvokeActionSource("nodechanged");
    EXPECT_EQ(Heard(), "other:click other:click ");
    EXPECT_TRUE(session.clicks.empty());
}

TEST_F(SkinPointers, AGuidesLockStopsClicksAndLeavesNothingHovered) {
    struct Locking : GuidedSession {
        SessionStatus Status() const override { return {.available = true, .joined = true, .locked = true}; }
    } lock;
    WearPanel({"click"});
    MoveTo(onKey);
    lock.PlugIn();
    ClickAt(onKey);
    MoveTo(outside);
    EXPECT_EQ(Heard(), "");
    EXPECT_FALSE(Element("key").mouseOver || Element("panel").mouseOver);
}

TEST_F(SkinPointers, TheViewIsNotTurnedFromAPanel) {
    WearPanel({});
    Drag(onPanel, outside);
    LetGo();
    EXPECT_EQ(rig.head->Forward(), glm::vec3(0, 0, 1));
    Drag(outside, outside + glm::vec2(100, 0));
    EXPECT_NE(rig.head->Forward(), glm::vec3(0, 0, 1));
}

using SkinInEveryWay = InEveryWay<HeardSkin>;
INSTANTIATE_TEST_SUITE_P(, SkinInEveryWay, testing::Values(Way::Mouse, Way::Touch, Way::Gaze, Way::Laser));

TEST_P(SkinInEveryWay, WhatLiesInAButtonClicksItOnce) {
    std::string style = "<cssstyles>vr-canvas-mode: dynamic; vr-pan-mode: world; vr-tilt-mode: world</cssstyles>";
    Wear(Box("button", 0, 100, "<anchor>4</anchor>" + style + Notes("button", {"click"}) + Box("icon", 0, 0)));
    world.Run(0.1);
    Work(Element("icon").GetObject().GetBelow<Plate>()->GetObject());
    EXPECT_EQ(Heard(), "button:click ");
}

using SkinInHeadset = InEveryWay<HeardSkin>;
INSTANTIATE_TEST_SUITE_P(, SkinInHeadset, testing::Values(Way::Gaze, Way::Laser));

TEST_P(SkinInHeadset, TheNearestButtonTakesAClickCloseBesideIt) {
    // Containers are invisible to pointers: their middles are the places to click.
    auto place = [](std::string_view id, int middle) {
        return Xml(id, "container", fmt::format("<x>{}</x>", middle - 50));
    };
    std::string style = "<cssstyles>vr-canvas-mode: dynamic; vr-pan-mode: world; vr-tilt-mode: world</cssstyles>";
    Wear(Xml("row", "container",
             "<anchor>4</anchor>" + style + Box("first", 0, 0, Notes("first", {"click"})) +
                 Box("second", 120, 0, Notes("second", {"click"})) + place("besideFirst", 104) +
                 place("besideSecond", 116) + place("away", 250)));
    world.Run(0.1);
    for (auto* id : {"besideFirst", "besideSecond", "away"}) Work(Element(id).GetObject());
    EXPECT_EQ(Heard(), "first:click second:click ");
}

struct SkinAreas : HeardSkin {
    /// An area straight ahead that reaches ten degrees to each side. It may lead to a node.
    static Record AreaData(const std::string& id, const std::string& node = {}) {
        Record data;
        for (auto [key, value] :
             {std::pair{"type", "Poly"}, {"polytype", "polystring"}, {"vertices", "-10|-10|10|-10|10|10|-10|10"}})
            data.Set(key, value);
        data.Set("id", id);
        data.Set("title", "Title of " + id);
        data.Set("x_mode", node.empty() ? "none" : "node");
        data.Set("x_targetnode", node);
        return data;
    }
    static SkinPolygonHandler& AddArea(const std::string& id, const std::string& node = {}) {
        return *SkinPolygonHandler::Create(AreaData(id, node), "hall", *SkinGlobals::HotspotHolder);
    }
    const glm::vec2 ahead = Pixel(640, 360);
};

TEST_F(SkinAreas, AProxyHearsOfItsAreasAndTakesTheirPlaceholders) {
    Wear(Box("tip", 0, 0, "<hotspotproxy>#door.*</hotspotproxy>" + Notes("$(hs)", {"enter", "click", "leave"})) +
         Box("other", 0, 0, "<hotspotproxy>window</hotspotproxy>" + Notes("other", {"enter"})));
    AddArea("door1");
    ClickAt(ahead);
    MoveTo(Pixel(1200, 600));
    EXPECT_EQ(Heard(), "Title of door1:enter Title of door1:click Title of door1:leave ");
}

TEST_F(SkinAreas, AnAreaShowsItsTitleAndLeadsToItsNode) {
    struct Walker : Navigator {
        void OpenPanorama(std::string_view node, std::string_view, bool) override { opened = node; }
        std::string opened;
    } walker;
    walker.PlugIn();
    Wear(Box("panel", 0, 0));
    tour.AddNode("yard", {0, 0, 0});
    SkinPlaceholders::nodeOrder = {"yard"};
    AddArea("door", "yard");
    ClickAt(ahead);
    EXPECT_EQ(walker.opened, "yard");
    EXPECT_EQ(ControllerHandler::activeTitle->Text(), "Title of door");
    SkinGlobals::ResetHotspots();
    world.Step();
    EXPECT_EQ(ControllerHandler::activeTitle->Text(), "");
}

TEST_F(SkinAreas, AHotspotRunsItsScriptAndKeepsItsVariablesForTheNextVisit) {
    Wear(Box("panel", 0, 0));
    Record data = AreaData("door");
    data.Set("customvar_Knocks", "3");
    data.Set("lumo_h_onclick", "setvariable(\"heard\", \"=\", \"knock\")");
    SkinPolygonHandler* area = SkinPolygonHandler::Create(data, "hall", *SkinGlobals::HotspotHolder);
    ClickAt(ahead);
    EXPECT_EQ(Heard(), "knock ");
    EXPECT_EQ(FormatPlaceholders("$(hid) $(*knocks)", area->Element()), "door 3");
    HotspotVariables::SetHotspotVariable(area->Element(), "knocks", "4");
    SkinGlobals::ResetHotspots();
    area = SkinPolygonHandler::Create(data, "hall", *SkinGlobals::HotspotHolder);
    EXPECT_EQ(FormatPlaceholders("$(*knocks)", area->Element()), "4");
    EventManager::onNextVisitor(true);
    EXPECT_EQ(FormatPlaceholders("$(*knocks)", area->Element()), "3");
}

TEST_F(SkinAreas, AButtonIsReachedWhereAnAreaLiesToo) {
    Wear(Box("button", 0, 0, "<anchor>4</anchor>" + Notes("button", {"click", "doubleclick"})));
    AddArea("door");
    ClickAt(ahead);
    ClickAt(ahead);
    EXPECT_EQ(Heard(), "button:click button:click button:doubleclick ");
}

TEST_F(SkinAreas, VariablesHideThemAndHoldThemInAMode) {
    Wear(Box("tip", 0, 0, "<hotspotproxy>*</hotspotproxy>" + Notes("tip", {"leave"})));
    PolygonHandler& area = AddArea("door").Polygon();
    auto set = [](const char* name, const char* value) {
        SkinVariables::SetVariableValue(name, VariableOperation::Set, value);
    };
    MoveTo(ahead);
    set("lumo_show_polygons", "false");
    world.Step();
    EXPECT_EQ(Heard(), "tip:leave ");
    EXPECT_FALSE(area.ActiveAndEnabled());
    set("lumo_polygon_mode_nonvr", "1");
    EXPECT_TRUE(area.ActiveAndEnabled());
    EXPECT_EQ(area.GetMode(), PolygonHandler::Mode::Visible);
    set("lumo_polygon_mode_nonvr", "-2");
    EXPECT_FALSE(area.ActiveAndEnabled());
    EXPECT_EQ(area.GetMode(), PolygonHandler::Mode::Interactive);
}

TEST_F(SkinAreas, WhatAScriptHasHiddenStaysHiddenUntilAScriptShowsIt) {
    Wear(Box("panel", 0, 0));
    PolygonHandler& area = AddArea("door").Polygon();
    ElementControl& element = *VRScript::GetElement("door");
    auto isSeenAfter = [&](const char* name, const char* value) {
        SkinVariables::SetVariableValue(name, VariableOperation::Set, value);
        return area.ActiveAndEnabled();
    };
    element.Hide();
    for (auto* shown : {"false", "true"}) EXPECT_FALSE(isSeenAfter("lumo_show_polygons", shown));
    EXPECT_FALSE(isSeenAfter("lumo_polygon_mode_nonvr", "1"));
    element.Show();
    EXPECT_TRUE(isSeenAfter("lumo_polygon_mode_nonvr", "2"));
}

TEST_F(SkinAreas, ActionsShowAndColourAreasAndSwitchFlares) {
    Wear(Box("panel", 0, 0));
    PolygonHandler &door = AddArea("door1").Polygon(), &window = AddArea("window").Polygon();
    Object& flare = Object::Create("sun");
    VRScript::SetElementId(flare, "sun", "Flare");
    auto act = [](const char* type, const char* value, const char* second = "") {
        ElementAction action;
        action.type = type, action.actionvalue = value, action.actionvalue2 = second;
        SkinActions::Run(Element("panel"), action);
    };
    using enum PolygonHandler::Mode;
    act("changepolygonmode", "0");
    act("changepolygonmode", "7", "#door.*");
    EXPECT_EQ(std::pair(door.GetMode(), window.GetMode()), std::pair(Visible, Hidden));
    door.ResetMode();
    EXPECT_EQ(door.GetMode(), Hidden);

    Colour outline = door.outlineColor;
    act("changepolygoncolor", "door1", "#ff0000/");
    EXPECT_EQ(door.backgroundColor, Colour(1, 0, 0, 1));
    EXPECT_EQ(door.outlineColor, outline);
    EXPECT_NE(window.backgroundColor, door.backgroundColor);

    for (auto [value, shown] : {std::pair("1", false), {"", true}, {"2", false}, {"0", true}, {"9", true}}) {
        act("lensflares", value);
        EXPECT_EQ(flare.Active(), shown) << value;
    }
}

TEST_F(SkinAreas, WhileAPlaceIsAskedForAClickAnswersTheQuiz) {
    struct Locating : Quiz {
        bool AsksForAreas() const override { return true; }
        void SelectPoly(Object& polygon) override { chosen = polygon.Name(); }
        std::string chosen;
    } quiz;
    quiz.PlugIn();
    Wear(Box("tip", 0, 0, "<hotspotproxy>*</hotspotproxy>" + Notes("tip", {"enter", "click"})));
    AddArea("door");
    ClickAt(ahead);
    EXPECT_EQ(quiz.chosen, "door");
    EXPECT_EQ(Heard(), "");
}

TEST_F(SkinAreas, ASteadyGazeClicksAgainAndAgain) {
    Use(Way::Gaze);
    Wear(Box("tip", 0, 0, "<hotspotproxy>*</hotspotproxy>" + Notes("tip", {"click"})));
    script->next.head->rotation = Euler(-60, 0, 0);
    world.Run(0.1);
    AddArea("door").GetObject().SetPosition(rig.head->Position());
    script->next.head->rotation = Euler(0, 0, 0);
    world.Run(GazeControl::timeout * 2.5);
    EXPECT_EQ(Heard(), "tip:click tip:click ");
}

} // namespace

} // namespace lumora
