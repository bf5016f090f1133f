/*
 * Shows floor plans in a skin's map element and checks what is seen, where the markers stand and
 * which nodes open. The fixture puts two plans and three places into the tour's shared records. A
 * test may change these first; WearPlan then builds the element from XML and lets the world run
 * briefly, so that the plan is in place. After that the tests work it by wheel, touch, laser,
 * clicks or actions. Positions are in pixels from the map's middle, with y upward.
 */
#include "skin/maps/FloorPlan.h"

#include "skin/maps/MapWorld.h"

namespace lumora {

namespace {

struct FloorPlans : MapWorld {
    FloorPlans() {
        AddPlan("ground", "800", "600");
        AddPlan("attic", "300", "300");
        // Ground fits the map of 400 by 300 at half its size. Percentages count from the plan's
        // upper left corner, so the hall is at (-100, 0) from the middle and the kitchen at (40,
        // 30).
        Place("hall", "ground", "25", "50");
        Place("kitchen", "ground", "60", "40");
        Place("loft", "attic", "50", "10");
        // The two pictures lie in different folders, so both plans can be seen only if the skin's
        // folder and the tour's images folder are both tried.
        ServePicture("/tour/skin/maptiles/ground_1.png", red);
        ServePicture("/tour/images/maptiles/attic_1.png", green);
    }
    // A second call for the same id sets the values of the same record again, which lets a test
    // resize a plan before it is worn.
    static void AddPlan(const std::string& id, const char* width, const char* height, const char* levels = "0") {
        Put(TourState::open.mapsDict[id], {{"id", id},
                                           {"type", "file"},
                                           {"title", "The " + id},
                                           {"width", width},
                                           {"height", height},
                                           {"zoomlevels", levels},
                                           {"tileformat", "png"},
                                           {"bgcolor", "rgba(0, 0, 255, 1)"}});
    }
    // This adds the node too, so placing the same node twice would also enter it twice in
    // eyeNodePairs.
    static void Place(const std::string& node, const char* plan, const char* x, const char* y) {
        AddNode(node);
        Put(TourState::open.mapCoordsDict[node].emplace_back(),
            {{"mapid", plan}, {"x_floorplan_percent", x}, {"y_floorplan_percent", y}});
    }
    void WearPlan(std::string_view id, std::string_view inner = {}, std::string_view beside = {}) {
        // What is in inner belongs to the map element itself, while beside holds further elements
        // next to it, such as the template of a marker.
        Wear(Map(fmt::format("<isfloorplan>1</isfloorplan><mapid>{}</mapid>{}", id, inner)).append(beside));
        world.Run(0.2);
    }
};

TEST_F(FloorPlans, FollowTheNodeAndAreFetchedWhenTheyAreSeen) {
    WearPlan("cellar", "<mapswitchfloorplans>1</mapswitchfloorplans><floorplanalignment>2</floorplanalignment>");
    // No plan has the id cellar, yet ground is shown and no mistake is noted.
    EXPECT_TRUE(ComesToShow({0, 0}, red));
    EXPECT_AT(PointOf("hall"), -100, 0);
    EXPECT_EQ(SkinVariables::GetValue("lumo_map_count"), "2");
    EXPECT_EQ(SkinVariables::GetValue("lumo_map_title"), "");
    EXPECT_EQ(Asked("attic"), 0);

    Arrive("loft");
    SkinVariables::Restart("lumo_map_title"); // for the next user
    EXPECT_EQ(SkinVariables::GetValue("lumo_map_title"), "The attic");
    // At full height the attic is 300 wide in a map of 400. Alignment 2 puts it at the right edge,
    // from -100 to 200, and the strip left of it shows the plan's bgcolor.
    EXPECT_TRUE(ComesToShow({-95, 0}, green));
    EXPECT_TRUE(ComesToShow({-105, 0}, blue));
    // This is the loft's marker at 50 and 10 percent: -100 + 150 = 50 and 150 - 30 = 120.
    EXPECT_TRUE(ComesToShow({50, 120}, gold));
    EXPECT_FALSE(Marker("hall"));

    Element("map").SetSizeTransition("200px", "100px");
    Act("changemap", "ground");
    // In a map of 200 by 100 the height decides: ground shrinks to a sixth, 133 by 100, and lies
    // from -33 to 100. The hall, a quarter of the way along, is then at -33 + 33 = 0.
    EXPECT_TRUE(ComesToShow({90, 0}, red));
    EXPECT_AT(PointOf("hall"), 0, 0);
    EXPECT_EQ(mistakes, std::vector<std::string>());
}

TEST_F(FloorPlans, TilesHaveThePlansOwnPixelsAndCoarserOnesStandInForMissingOnes) {
    AddPlan("ground", "400", "300", "2");
    // The plan begins at tile 64_64 on level 7 and at 128_128 on level 8, so 128_129 is the second
    // tile of the first column. Its edges are at -200 + 256 = 56 and 150 - 256 = -106, and the
    // points below lie 3 pixels to either side of them.
    ServePicture("/tour/images/maptiles/ground/7/64_64.png", red);
    ServePicture("/tour/images/maptiles/ground/8/128_129.png", green);
    WearPlan("ground");
    // The green tile begins 256 pixels further down and is 256 wide.
    EXPECT_TRUE(ComesToShow({53, -109}, green));
    EXPECT_TRUE(ComesToShow({59, -109}, red));
    EXPECT_TRUE(ComesToShow({53, -103}, red));
    // The picture counts as shown although three of the four finer tiles have no file. Together
    // they make one mistake, not three.
    EXPECT_TRUE(world.StepUntil([] {
        return Element("map").elementComponent->GetPictureState() == SkinElementSubComponent::PictureState::Shown;
    }));
    EXPECT_EQ(mistakes.size(), 1);
}

TEST_F(FloorPlans, OnePictureIsChosenByItsSize) {
    struct Case {
        const char *width, *file;
        bool simple = false;
    };
    // The number in the file's name does not simply rise with the width: 2048 takes _3 but 2500
    // takes _2, unless simple is set.
    for (auto [width, file, simple] : {Case{"800", "_1.png"},
                                       {"1500", "_2.png"},
                                       {"2048", "_3.png"},
                                       {"2500", "_2.png"},
                                       {"4096", "_3.png"},
                                       {"8000", "_2.png"},
                                       {"1000", "_1.png", true},
                                       {"2500", "_3.png", true}}) {
        AddPlan("ground", width, "600");
        EXPECT_TRUE(FloorPlan::Read(TourState::open.mapsDict["ground"], simple)->tiles.addresses({})[0].ends_with(file))
            << width;
    }
    AddPlan("ground", "wide", "600");
    EXPECT_FALSE(FloorPlan::Read(TourState::open.mapsDict["ground"], true));
}

TEST_F(FloorPlans, MarkersLookLikeTheirTemplateAndKnowTheirNode) {
    // Each marker fills in these placeholders for its own node: $(hu) becomes the id and $(hs) the
    // title.
    std::string leads = "<action><source>click</source><type>gotonext</type><actionvalue>$(hu)</actionvalue></action>";
    WearPlan("ground", "<mapmarkercloneid>pin</mapmarkercloneid>",
             Box("pin", 77, 55,
                 "<width>20</width><height>30</height><center>7</center><backgroundcolor>#00ff00</backgroundcolor>" +
                     Notes("$(hs)", {"click"}) + leads));
    // The marker's lower end is at its place.
    EXPECT_TRUE(ComesToShow({-100, 27}, green));
    EXPECT_TRUE(ComesToShow({-100, -3}, red));
    // The pin is 30 high and stands on (-100, 0), so this is its middle.
    ClickAt(middle + glm::vec2(-100, 15));
    EXPECT_EQ(opened, std::vector<std::string>{"hall"});
    EXPECT_EQ(Heard(), "Title of hall:click ");
    EXPECT_EQ(SkinGlobals::ElementsWithId("pin").size(), 2);
}

TEST_F(FloorPlans, APlaceWithANodeForEachEyeHasOneMarker) {
    Place("hall of the right eye", "ground", "25", "50");
    // Place has given the node an entry of its own. Here it moves into the first entry, so that
    // the two nodes form one place. This relies on the hall being the first node added.
    TourState::open.eyeNodePairs.pop_back();
    TourState::open.eyeNodePairs.front().push_back("hall of the right eye");
    WearPlan("ground");
    EXPECT_TRUE(Marker("hall"));
    EXPECT_FALSE(Marker("hall of the right eye"));
}

TEST_F(FloorPlans, AnAuthorsMarkerChangesItsLookWithTheNodeAndHoldsNoOther) {
    auto mark = [](const char* id, const char* normal, std::string inner = {}) {
        // The doubled braces come out of the formatting as single ones, so the XML says {hall}.
        return Xml(id, "mark",
                   fmt::format("<x>640</x><y>360</y><width>0</width><height>0</height><nodeid>{{hall}}</nodeid>"
                               "<normalcloneid>{}</normalcloneid><activecloneid>on</activecloneid>{}",
                               normal, inner));
    };
    // This comes before the skin is built, so the mark starts out active and the first thing heard
    // is an activate.
    SkinTriggers::data.nodeId = "hall";
    // The marks inside mirror name mirror itself as their normal look. A copy would hold marks
    // that need copies in turn, without end, so both are refused and make the two mistakes counted
    // below.
    Wear(mark("mark", "off", Notes("mark", {"activate", "deactivate"})) +
         Box("off", 9, 9, "<visible>0</visible><backgroundcolor>#ff0000</backgroundcolor>") +
         Box("on", 90, 90, "<visible>0</visible><backgroundcolor>#00ff00</backgroundcolor>") +
         Box("mirror", 0, 0,
             "<backgroundenabled>0</backgroundenabled><permeable>1</permeable><alpha>0</alpha>" +
                 mark("left", "mirror") + mark("right", "mirror")));
    EXPECT_TRUE(ComesToShow({10, -10}, green));
    Arrive("loft");
    EXPECT_TRUE(ComesToShow({10, -10}, red));
    ClickAt(middle + glm::vec2(10, -10));
    EXPECT_EQ(opened, std::vector<std::string>{"hall"});
    Arrive("hall");
    EXPECT_TRUE(ComesToShow({10, -10}, green));
    EXPECT_EQ(Heard(), "mark:activate mark:deactivate mark:activate ");
    EXPECT_EQ(mistakes.size(), 2);
}

TEST_F(FloorPlans, TheWheelZoomsAroundTheMouseAndADragEndsAtThePlansEdge) {
    WearPlan("ground", Notes("map", {"click"}));
    MoveTo(middle + glm::vec2(-100, 0));
    // One doubling brings the plan to its own size, and the further notches change nothing. The
    // kitchen's distance from the hall grows from (140, 30) to (280, 60), which puts it at (180,
    // 60).
    for (float notches : {1, 5}) {
        world.input.Wheel(notches);
        world.Step();
    }
    world.Run(0.5);
    EXPECT_AT(PointOf("hall"), -100, 0);
    EXPECT_AT(PointOf("kitchen"), 180, 60);

    // Drag the map by a marker; that does not click the marker.
    Drag(middle + glm::vec2(-100, 0), middle + glm::vec2(150, -40));
    LetGo();
    // The drag by (250, -40) would take the hall to (150, -40). The plan's left edge is 200 left
    // of the hall and stops at the map's edge, -200, so x ends at 0. The kitchen, 280 further
    // right, is then outside the map.
    EXPECT_AT(PointOf("hall"), 0, -40);
    EXPECT_FALSE(Marker("kitchen"));
    EXPECT_TRUE(opened.empty());
    ClickAt(middle + glm::vec2(90, 90));
    EXPECT_EQ(Heard(), "map:click ");
}

TEST_F(FloorPlans, TwoFingersPinchItAndNotThePanorama) {
    WearPlan("ground");
    float fieldOfView = rig.centre->fieldOfView;
    world.input.TouchDown(0, middle + glm::vec2(0, -50));
    world.input.TouchDown(1, middle + glm::vec2(50, -50));
    world.Step();
    // The fingers' distance grows from 50 to 100 while the first one rests at (0, -50). The
    // kitchen's distance from that point doubles from (40, 80) to (80, 160).
    for (float x : {70, 100}) {
        world.input.TouchMove(1, middle + glm::vec2(x, -50));
        world.Step();
    }
    EXPECT_AT(PointOf("kitchen"), 80, 110);
    world.input.TouchUp(0);
    world.Step();
    // The finger that is left drags on from where it was, 30 to the left, without a jump.
    world.input.TouchMove(1, middle + glm::vec2(70, -50));
    world.Run(0.3);
    EXPECT_AT(PointOf("kitchen"), 50, 110);
    EXPECT_EQ(rig.centre->fieldOfView, fieldOfView);
}

TEST_F(FloorPlans, ALaserDragsIt) {
    Use(Way::Laser);
    WearPlan("ground");
    // At the fitting size the plan has no room to move. One level closer the kitchen is at (80,
    // 60), and the drag by (-100, -40) takes it to (-20, 20).
    View().SetZoom(View().Zoom() + 1);
    ControllerState& controller = *script->next.controllers.right;
    auto aim = [&](glm::vec2 point, bool trigger) {
        // The controller's pose is relative to the rig's offset, so the point on the map goes
        // through world space into that space first.
        controller.aim->rotation =
            LookRotation(rig.offset->ToLocal(View().GetObject().ToWorld({point, 0})) - controller.aim->position);
        controller.trigger = trigger;
        world.Run(0.5);
    };
    // Pointing, pressing, moving and letting go each get time of their own, so that the press
    // lands where the drag begins.
    aim({0, -60}, false);
    aim({0, -60}, true);
    aim({-100, -100}, true);
    aim({-100, -100}, false);
    EXPECT_AT(PointOf("kitchen"), -20, 20);
}

TEST_F(FloorPlans, WithoutControlsItStaysAsItIs) {
    WearPlan("ground", "<mapcontrols>0</mapcontrols>");
    MoveTo(middle);
    world.input.Wheel(1);
    world.Run(0.5);
    EXPECT_AT(PointOf("hall"), -100, 0);
    EXPECT_FALSE(Element("map").GetObject().GetBelow<VRButton>());
}

using PlansInEveryWay = InEveryWay<FloorPlans>;
INSTANTIATE_TEST_SUITE_P(, PlansInEveryWay, testing::Values(Way::Mouse, Way::Touch, Way::Gaze, Way::Laser));

TEST_P(PlansInEveryWay, ItsButtonZoomsAndItsMarkerLeadsOn) {
    WearPlan("ground", "<cssstyles>vr-pan-mode: world</cssstyles>");
    Work(Element("map").GetObject().GetBelow<VRButton>()->GetObject());
    // The marker moves while the map zooms, so it is pressed only after this wait.
    world.Run(0.3);
    EXPECT_AT(PointOf("kitchen"), 80, 60);
    Work(Marker("kitchen")->GetObject().GetBelow<Plate>()->GetObject());
    EXPECT_EQ(opened, std::vector<std::string>{"kitchen"});
}

} // namespace

} // namespace lumora
