/*
 * Checks cloners, scroll areas and timers by wearing small skins and then acting on them as a user
 * would. A test builds skin XML, hands it to Wear, moves the world on by steps, and compares the
 * clones it finds, the scroll position or the text from Heard. Heard also empties what it returns,
 * so a comparison covers only what has happened since the previous one. Clicks are given from the
 * top left and clones are 100 by 40, so (50, 60) lies in the second row of a vertical list. Only
 * the layout arithmetic is tested without a skin.
 */
#include "skin/pointers/HeardSkin.h"

#include "engine/base/Workers.h"
#include "foundation/language/ProjectTranslation.h"
#include "skin/elements/ElementLookup.h"
#include "skin/types/SkinElementCloner.h"
#include "skin/types/SkinElementScrollArea.h"
#include "state/skin/SkinPlaceholders.h"

namespace lumora {

namespace {

using Direction = CloneLayout::Direction;
using Points = std::vector<glm::vec2>;

TEST(CloneLayout, PlacesClonesInLinesAndGrids) {
    struct Case {
        CloneLayout layout;
        Points positions;
        glm::vec2 size;
    };
    // Measured sizes replace the cell along a single line, but not across it. The column adds 20 +
    // 40 + 60 and the padding of 4 above and 2 below to 126, while its width is the cell's 100 + 1
    // + 3. With a pivot of 0.5 the middles count: they lie at 5, 25 and 65, which is 0, 20 and 60
    // from the first.
    const Points sizes{{10, 20}, {30, 40}, {50, 60}};
    // In a grid, repeat is the number of clones across the named direction: Horizontal with 2 puts
    // two below each other before it goes 100 to the right. Invert turns the growth round, a
    // repeat of 0 acts as 1, and single lines ignore it. A measured grid takes the widest clone of
    // a column and the tallest of a row: in the last case 30 + 50 by 60 + 40, so 80 by 100.
    const Case cases[] = {
        {{.direction = Direction::Horizontal, .repeat = 2}, {{0, 0}, {0, -40}, {100, 0}}, {200, 80}},
        {{.direction = Direction::Vertical, .invert = true, .repeat = 2}, {{0, 0}, {100, 0}, {0, 40}}, {200, 80}},
        {{.direction = Direction::Vertical, .repeat = 0}, {{0, 0}, {0, -40}, {0, -80}}, {100, 120}},
        {{.direction = Direction::SingleRow, .invert = true, .repeat = 5}, {{0, 0}, {-100, 0}, {-200, 0}}, {300, 40}},
        {{.direction = Direction::SingleColumn, .padding = {1, 2, 3, 4}, .measured = sizes},
         {{1, -4}, {1, -24}, {1, -64}},
         {104, 126}},
        {{.direction = Direction::SingleRow, .pivot = {0.5f, 0.5f}, .measured = sizes},
         {{0, 0}, {20, 0}, {60, 0}},
         {90, 40}},
        {{.direction = Direction::Horizontal, .repeat = 2, .measured = sizes}, {{0, 0}, {0, -60}, {30, 0}}, {80, 100}},
    };
    // Each case is copied because the cell and the count, which are the same for all of them, are
    // filled in here.
    for (Case one : cases) {
        one.layout.cell = {100, 40};
        one.layout.count = 3;
        Points positions;
        for (auto& place : one.layout.Places()) positions.push_back(place.position);
        EXPECT_EQ(positions, one.positions) << int(one.layout.direction);
        EXPECT_EQ(one.layout.ContentSize(), one.size) << int(one.layout.direction);
    }
}

struct SkinLists : HeardSkin {
    // Row 3 becomes "t3|Row 3": the part before the bar is the tag, which $(ctag) gives back, and
    // the part after it is the title for $(ctitle).
    static std::string Rows(int count) {
        std::string xml = "<clonersource>table</clonersource>";
        for (int row = 0; row < count; row++) xml += fmt::format("<clonertitles>t{0}|Row {0}</clonertitles>", row);
        return xml;
    }
    /// A cloner whose clones are 100 by 40 and write down their titles when they are clicked.
    static std::string List(std::string_view id, std::string_view direction, const std::string& inner) {
        return Xml(id, "cloner",
                   fmt::format("<clonerdirection>{}</clonerdirection>{}{}", direction, inner,
                               Box("item", 0, 0, Notes("$(ctitle)", {"click"}))));
    }
    static SkinElementCloner& Cloner(std::string_view id = "list") { return *Element(id).Get<SkinElementCloner>(); }
    // Joins one placeholder of the active clones, in their order and with a space after each, so
    // expected texts end in a space. Clones that are switched off, such as those on other pages,
    // are skipped. The placeholder must exist in each active clone, as the result of Find is
    // dereferenced unchecked.
    static std::string Shown(const SkinElementCloner& cloner, std::string_view placeholder = "$(ctag)") {
        std::string shown;
        for (auto& clone : cloner.Clones())
            if (clone->GetObject().Active()) shown += *clone->placeHolders.Find(placeholder) + " ";
        return shown;
    }
    void AddNodes() {
        // Tags are separated by bars, so "hall" has both t0 and in. The tests count on this
        // spread: t0 is on one node, t1 on two, in on two.
        for (auto [id, tags] : {std::pair{"hall", "t0|in"}, {"yard", "t1"}, {"attic", "t1|in"}}) {
            tour.AddNode(id, {0, 0, 0}, {{"userdata_title", id}, {"userdata_tags", tags}});
            SkinPlaceholders::nodeOrder.push_back(id);
        }
    }
    void WearStrip(int count, std::string_view size = "<innersizeauto>1</innersizeauto>") {
        Wear(Xml("strip", "scrollarea",
                 fmt::format("<width>400</width><height>60</height><horscrollbar>auto</horscrollbar>"
                             "<scrollbarswidth>10</scrollbarswidth>{}{}",
                             size, List("list", "horizontal", Rows(count)))));
    }
    static ScrollView& Strip() { return Element("strip").Get<SkinElementScrollArea>()->View(); }
};

TEST_F(SkinLists, NodesAreFilteredByAllTags) {
    AddNodes();
    // This node is the second half of a stereo pair. It is in the node order like the others, yet
    // the empty filter below must list only three nodes.
    SkinPlaceholders::nodeOrder.push_back("attic of the right eye");
    TourState::open.eyeNodePairs.back().push_back("attic of the right eye");
    Wear(List("list", "vertical", "<clonersource>nodes</clonersource><clonerfiltertags>_nop_</clonerfiltertags>"));
    EXPECT_EQ(Cloner().CloneCount(), 0);
    // A node needs every tag of the filter: "in|t1" leaves only the attic, though hall has one of
    // the two and yard the other. An empty filter lets all nodes through.
    for (auto [filter, nodes] : {std::pair{"in", "hall attic "}, {"in|t1", "attic "}, {"", "hall yard attic "}}) {
        Element("list").SetValue(filter);
        EXPECT_EQ(Shown(Cloner(), "$(hu)"), nodes);
    }
    ClickAt(Pixel(50, 60));
    EXPECT_EQ(Heard(), "yard:click ");
    // The filters have made 2, 1 and 3 clones one after the other. Only the last three may still
    // be found, so replaced clones have to leave the lookup at once.
    EXPECT_EQ(SkinGlobals::ElementsWithId("item").size(), 3u);
}

TEST_F(SkinLists, AClonerInARowKeepsTheRowsTagWhenItsFilterChanges) {
    AddNodes();
    std::string nodes = "<clonersource>nodes</clonersource><clonerinherittags>1</clonerinherittags>";
    Wear(List("list", "vertical",
              Rows(2) + "<clonerinvertorder>1</clonerinvertorder>" + List("inner", "vertical", nodes)));
    // The inner cloner found here belongs to the row with t1. The new filter is added to that
    // inherited tag; on its own, "in" would give hall and attic.
    EXPECT_EQ(Shown(Cloner("inner"), "$(ut)"), "yard attic ");
    Element("inner").SetValue("in");
    EXPECT_EQ(Shown(Cloner("inner"), "$(ut)"), "attic ");
}

TEST_F(SkinLists, EachRowKnowsHowManyNodesHaveItsTag) {
    AddNodes();
    // The first row has an empty tag and therefore counts all three nodes. The others count hall
    // for t0, yard and attic for t1, and nothing for t2.
    Wear(List("list", "vertical", "<clonertitles>|All</clonertitles>" + Rows(3)));
    EXPECT_EQ(Shown(Cloner(), "$(cnodecount)"), "3 1 2 0 ");
}

TEST_F(SkinLists, TheToursTableAndItsLanguagesAreSourcesToo) {
    // The table is found by the id of the cloner. With clonerexpose its single row takes the place
    // of the two that the skin brings along.
    TourState::open.skinData.menuTables["list"] = {{"east", "East wing", ""}};
    ProjectTranslation::tourLanguages = {{"fr", "French"}, {"de", "German"}};
    Wear(List("list", "vertical", Rows(2) + "<clonerexpose>1</clonerexpose>") +
         List("languages", "vertical", "<clonersource>Translations</clonersource>"));
    // The languages come out in the order of their codes, not in the order they were entered.
    EXPECT_EQ(Shown(Cloner()), "east ");
    EXPECT_EQ(Shown(Cloner("languages")), "de fr ");
    // The languages are static and would otherwise still be there for the tests that follow.
    ProjectTranslation::tourLanguages.Clear();
}

TEST_F(SkinLists, ARowShowsItsPagesInOnePlace) {
    // Only whole clones are shown: 350 has room for three of 100, and the 220 further down for
    // two.
    Wear(Xml("bar", "container", "<width>350</width>" + List("list", "singlerow", Rows(10))));
    // The variable may hold a boolean or the text "1", so both readings count as true.
    auto more = [] { return SkinVariables::GetBool("list_hasUp") || SkinVariables::GetValue("list_hasUp") == "1"; };
    EXPECT_EQ(Shown(Cloner()), "t0 t1 t2 ");
    EXPECT_TRUE(more());
    // The last page is filled up from the one before: after t6 to t8 only t9 is left, so the row
    // stops at t7 to t9.
    for (const char* page : {"t3 t4 t5 ", "t6 t7 t8 ", "t7 t8 t9 "}) {
        Cloner().PageNext();
        EXPECT_EQ(Shown(Cloner()), page);
    }
    SkinVariables::Restart("list_hasUp"); // for the next user, the list stays as it is
    EXPECT_FALSE(more());
    ClickAt(Pixel(50, 20));
    EXPECT_EQ(Heard(), "Row 7:click ");
    // Three pages of three would go back nine clones from t7, so paging has to stop at t0.
    for (int page = 0; page < 3; page++) Cloner().PagePrevious();
    Element("bar").SetSize(220, 40);
    world.Step();
    EXPECT_EQ(Shown(Cloner()), "t0 t1 ");
}

TEST_F(SkinLists, AMillionClonesEndWithAMessage) {
    std::string xml;
    // Each turn wraps the previous cloner into the rows of the next, which makes 100 * 100 * 100
    // innermost clones. The limit must therefore act on the nested product, as no single cloner
    // has more than 100 rows.
    for (const char* id : {"inner", "middle", "outer"}) xml = List(id, "vertical", Rows(100) + xml);
    Wear(xml);
    EXPECT_EQ(SkinGlobals::SkinElements().size(), 1u);
    EXPECT_EQ(mistakes,
              std::vector<std::string>{"The cloner \"outer\" would make more than 20000 elements. It is left out."});
}

/// A slow device: each look at the clock costs a millisecond, so a time slice is enough for twenty steps.
struct SlowClock : ClockSource {
    // Only the main thread moves the time on, so reading and then storing loses no step. Other
    // threads just read, which is why the value is atomic.
    double Seconds() override { return OnMainThread() ? now = now + 0.001 : now.load(); }
    std::chrono::system_clock::time_point Wall() override { return {}; }
    std::atomic<double> now = 0;
};

TEST_F(SkinLists, ALongClonerTakesManyFramesAsFarAsNoActionCanTell) {
    Time::SetSource(std::make_shared<SlowClock>());
    size_t before = 0, mostInAFrame = 0;
    Subscription counting = World::Get().At(Stage::EndOfFrame, [&] {
        size_t now = SkinGlobals::ElementsWithId("item").size();
        // Notes the largest growth within one frame. The exchange returns the count of the
        // previous frame and stores the new one; if the count has shrunk, the minimum makes the
        // growth 0 instead of letting the unsigned difference wrap.
        mostInAFrame = std::max(mostInAFrame, now - std::min(now, std::exchange(before, now)));
    });
    auto allStand = [] {
        auto items = SkinGlobals::ElementsWithId("item");
        // The last item must also be initialized, since an element can be found before it is set
        // up.
        return items.size() == 100 && items.back()->initialized;
    };
    Wear(List("list", "vertical", Rows(100)) +
         Xml("listening", "cloner", Rows(100) + Box("ear", 200, 0, Notes("", {"changenode"}))));
    // When a skin is put on, the clones are complete at once. Only a later rebuild, as by
    // SetValue, is spread over frames.
    EXPECT_TRUE(allStand());

    Element("list").SetValue("");
    EXPECT_FALSE(allStand());
    EXPECT_TRUE(world.StepUntil(allStand));
    EXPECT_LE(mostInAFrame, 20u);
    ClickAt(Pixel(50, 60));
    EXPECT_EQ(Heard(), "Row 1:click ");

    // An action forces the rest of the clones to be built, and clones that listen to events miss none.
    Element("list").SetValue("");
    // Looking for "ear" does not complete the list, as its pending clones are not concerned. The
    // pattern "it*" matches them, so all 100 have to be there before it returns.
    GetSkinElementsById(nullptr, "ear");
    EXPECT_FALSE(allStand());
    EXPECT_EQ(GetSkinElementsById(nullptr, "it*").size(), 100u);
    EXPECT_TRUE(allStand());
    Element("listening").SetValue("");
    SkinEvents::InvokeActionSource("changenode");
    // A hundred separators split the text into 101 parts, so each of the hundred ears has heard
    // the event, although no frame has passed since the rebuild.
    EXPECT_EQ(Split(Heard(), ":changenode").size(), 101u);
}

TEST_F(SkinLists, ACloneIsDraggedPastItsNeighbour) {
    Wear(List("list", "vertical", Rows(3) + "<cssclasses>clones-draggable</cssclasses>"));
    Object& first = Cloner().Clones()[0]->GetObject();
    // The pointer goes 250 to the right and 50 down, but a clone in a vertical list follows only
    // downwards. Past its neighbour it has index 1 already while held at -50, and on release it
    // snaps to that place at -40.
    Drag(Pixel(50, 20), Pixel(300, 70));
    EXPECT_EQ(first.SiblingIndex(), 1);
    EXPECT_NEAR(glm::distance(first.Get<Rectangle>()->Position(), {0, -50}), 0, 0.01);
    LetGo();
    EXPECT_EQ(first.Get<Rectangle>()->Position(), glm::vec2(0, -40));
    ClickAt(Pixel(50, 20));
    EXPECT_EQ(Heard(), "Row 1:click ");
}

TEST_F(SkinLists, WhatDoesNotFillAScrollAreaStandsAsItIsAligned) {
    Wear(Xml("area", "scrollarea",
             "<width>400</width><height>100</height><alignment>4</alignment>" + List("list", "horizontal", Rows(2))));
    // Two clones take 200 by 40 of the 400 by 100, so in the middle they reach from 100 to 300 and
    // from 30 to 70. The first click misses them and the second hits Row 1.
    ClickAt(Pixel(50, 20));
    EXPECT_EQ(Heard(), "");
    ClickAt(Pixel(290, 65));
    EXPECT_EQ(Heard(), "Row 1:click ");
}

TEST_F(SkinLists, TheWheelScrollsAPermeableAreaBesideItsClonesToo) {
    Wear(Xml("area", "scrollarea",
             "<width>400</width><height>100</height><permeable>1</permeable><horscrollbar>auto</horscrollbar>" +
                 List("list", "horizontal", Rows(10))));
    // Leaves the pointer 30 below the clones, where only the permeable area itself can take the
    // wheel.
    ClickAt(Pixel(50, 70));
    world.input.Wheel(-1);
    world.Step();
    EXPECT_GT(Element("area").GetObject().GetBelow<ScrollView>()->Normalised().x, 0);
}

TEST_F(SkinLists, AStripScrollsByDragWheelAndBarAndKeepsOnlyWhatIsNear) {
    WearStrip(100);
    EXPECT_EQ(Strip().HiddenSize(), glm::vec2(9600, 0));
    // Four clones fill the 400, and two more are kept active ahead of the edge.
    EXPECT_EQ(Shown(Cloner()), "t0 t1 t2 t3 t4 t5 ");
    Drag(Pixel(350, 20), Pixel(50, 20));
    LetGo();
    EXPECT_EQ(Heard(), "");
    float dragged = Strip().Normalised().x;
    EXPECT_GT(dragged, 0);
    world.input.Wheel(-1);
    world.Step();
    EXPECT_GT(Strip().Normalised().x, dragged);
    // The bar takes the lowest 10 of the 60, so this click hits its right end and scrolls by the
    // whole 9600. At 350 then lies 9950, which is Row 99.
    ClickAt(Pixel(399, 55));
    ClickAt(Pixel(350, 20));
    EXPECT_EQ(Heard(), "Row 99:click ");
    ClickAt(Pixel(450, 20));
    EXPECT_EQ(Heard(), "");

    // The remaining clones fit into the area and are visible.
    Cloner().tableItems.resize(2);
    Cloner().RebuildClones();
    world.Step();
    // The area keeps its own size although two clones need only 200. The scroll position must come
    // back from the far end too, or Row 1 would not be at 150.
    EXPECT_EQ(Strip().Get<Rectangle>()->Size(), glm::vec2(400, 60));
    ClickAt(Pixel(150, 20));
    EXPECT_EQ(Heard(), "Row 1:click ");
}

TEST_F(SkinLists, TheUprightBarLeadsToTheEndWhoeverMovesTheContent) {
    for (bool direct : {true, false}) {
        LumoraConfig::Get().scrollAreaVerticalScrollbarWorkaround = direct;
        Wear(Xml("strip", "scrollarea",
                 "<height>100</height><vertscrollbar>yes</vertscrollbar><scrollbarswidth>10</scrollbarswidth>"
                 "<innerheightv7>400</innerheightv7>"));
        world.Run(0.55); // the next one is no double click
        ClickAt(Pixel(95, 99));
        // The content of 400 in an area of 100 can move by 300, which both ways of moving it must
        // reach.
        EXPECT_NEAR(Strip().Content()->Position().y, 300, 0.5) << direct;
    }
}

TEST_F(SkinLists, WhatOpensInAScrollAreaCanBeScrolledTo) {
    Wear(Xml("strip", "scrollarea",
             "<height>100</height><vertscrollbar>auto</vertscrollbar><innerheightunit>auto</innerheightunit>" +
                 Box("more", 0, 200, "<visible>0</visible>")));
    EXPECT_EQ(Strip().HiddenSize().y, 0);
    Element("more").SetVisible(true);
    world.Step();
    // The box begins at 200, so more than 100 lies below the area once it is visible. While hidden
    // it takes no room.
    EXPECT_GT(Strip().HiddenSize().y, 100);
}

TEST_F(SkinLists, WhatIsScaledSmallerTakesLessRoomInAScrollArea) {
    Wear(Xml("strip", "scrollarea",
             "<height>100</height><vertscrollbar>auto</vertscrollbar><innerheightunit>auto</innerheightunit>" +
                 Box("picture", 0, 0,
                     "<height>400</height><scalex>0.25</scalex><scaley>0.25</scaley>"
                     "<center>0</center>")));
    // A quarter of 400 is just the 100 of the area, so nothing is left to scroll.
    EXPECT_EQ(Strip().HiddenSize().y, 0);
}

TEST_F(SkinLists, AGivenInnerSizeHolds) {
    WearStrip(1, "<innerwidthunit>percentage</innerwidthunit><innerwidthv7>200</innerwidthv7>");
    // 200 percent of 400 is 800, which leaves 400 hidden. The only clone, 100 wide, has no say in
    // it.
    EXPECT_EQ(Strip().HiddenSize().x, 400);
}

struct SkinTimers : HeardSkin {
    void WearTimer(std::string_view type, std::string_view repeat, int timeout, const std::string& more = {}) {
        Wear(Xml("timer", "timer",
                 fmt::format("<visible>0</visible><timertype>{}</timertype><timerrepeat>{}</timerrepeat>"
                             "<timeout>{}</timeout>{}{}",
                             type, repeat, timeout, Notes("", {"activate", "deactivate"}), more)));
    }
};

TEST_F(SkinTimers, AValueStartsItAnewInSeconds) {
    WearTimer("manual", "oneshot", 0);
    // A value that is no number does not start the timer. A number is taken as seconds, whereas
    // the timeout in the skin is in milliseconds.
    Element("timer").SetValue("abc");
    EXPECT_EQ(Heard(), "");
    Element("timer").SetValue("0.1");
    world.Step(0.08);
    Element("timer").SetValue("0.1");
    // 0.08 seconds have passed since the second start and 0.16 since the first, so the timer is
    // still active only if the second start has replaced the first. One more step makes 0.12 and
    // ends it.
    for (int frame = 0; frame < 2; frame++) world.Step(0.04);
    EXPECT_EQ(Heard(), ":activate :activate ");
    EXPECT_TRUE(Element("timer").active);
    world.Step(0.04);
    EXPECT_EQ(Heard(), ":deactivate ");
}

TEST_F(SkinTimers, ItTogglesFromTheStartAndEndsWithItsElement) {
    WearTimer("init", "toggle", 1000);
    world.Run(2.5);
    EXPECT_EQ(Heard(), ":activate :deactivate :activate ");
    Element("timer").GetObject().Destroy();
    world.Run(2);
    EXPECT_EQ(Heard(), "");
}

TEST_F(SkinTimers, TheNextUserHasWhatOneHasDoneAndTheWholeTimeOfAClock) {
    // The timer takes 1 from 20 whenever it becomes active. What a oneshot did at the start
    // belongs to the state a new user finds, so that gives 19. A toggle has counted on for 4.5
    // seconds, and its clock begins again with the full 20.
    for (auto [repeat, left] : {std::pair("oneshot", "19"), std::pair("toggle", "20")}) {
        SkinWorld::Wear(
            Xml("timer", "timer",
                fmt::format("<timertype>init</timertype><timerrepeat>{}</timerrepeat><timeout>1000</timeout>"
                            "<action><source>activate</source><type>setvariablevalue</type><actiontarget>left"
                            "</actiontarget><actionvalue>2</actionvalue><actionvalue2>1</actionvalue2></action>",
                            repeat)),
            "<variable><name>left</name><type>number</type><initvalue>20</initvalue></variable>");
        world.Run(4.5);
        SkinVariables::SetVariableValue("left", VariableOperation::Set, "3"); // by a click
        SkinVariables::Restart("left");
        EXPECT_EQ(SkinVariables::GetValue("left"), left) << repeat;
    }
}

TEST_F(SkinTimers, WithoutATimeItLetsTheFrameEnd) {
    WearTimer("init", "toggle", 0);
    // Drops what was heard while the skin was put on, so that just the one frame below is counted.
    Heard();
    world.Step();
    EXPECT_EQ(std::ranges::count(Heard(), ':'), 1);
    EXPECT_EQ(mistakes.size(), 1u);
    EXPECT_TRUE(world.Logged("repeats without a time"));
}

TEST_F(SkinTimers, OneThatStartsItselfLetsTheFrameEnd) {
    // The end of the timer sets its own value to 0, which starts it again without a delay. One
    // start and one end may happen in a frame; the next pair has to wait for the following frame.
    WearTimer("init", "oneshot", 0,
              "<action><source>deactivate</source><type>settext</type><actiontarget>timer</actiontarget>"
              "<actionvalue>0</actionvalue></action>");
    world.Step();
    Heard();
    world.Step();
    EXPECT_EQ(Heard(), ":activate :deactivate ");
    EXPECT_TRUE(world.Logged("repeats without a time"));
}

} // namespace

} // namespace lumora
