/*
 * Checks how skin elements are placed, moved, drawn and changed by logic and actions, on a flat
 * window and, after Use(Way::Laser), in space. A test puts on a small skin, changes something,
 * steps the world so that layout and drawing catch up, and then reads transforms, canvas orders or
 * captured pixels. Skins count y downwards while transforms and captured images count it upwards,
 * which is why places have a negative y and pixels are written as 720 minus the distance from the
 * top.
 */
#include "skin/SkinWorld.h"
#include "skin/elements/ElementLook.h"
#include "skin/elements/ElementLookup.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinDepthCorrection.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/reading/SkinHotspots.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

struct SkinElementTest : SkinWorld {
    // `inner` comes after the default tags of Xml, and the tests count on the later of two equal
    // tags to win, as with a second width.
    static std::string Box(std::string_view id, std::string_view inner = {}) { return Xml(id, "rectangle", inner); }
    static std::string Style(std::string_view css) { return fmt::format("<cssstyles>{}</cssstyles>", css); }
    static std::string Paint(std::string_view colour) {
        return fmt::format("<backgroundenabled>1</backgroundenabled><backgroundcolor>{}</backgroundcolor>", colour);
    }
    // The step comes first because a change shows in the picture only after a frame has been
    // drawn.
    Image Seen() {
        world.Step();
        return Display::Capture();
    }
    static glm::vec2 Place(std::string_view id) { return Element(id).posTransform->Position(); }
    void Pass(double seconds) {
        // The small allowance keeps rounding in the summed frame times from costing one frame
        // more.
        for (double end = Time::Now() + seconds - 1e-4; Time::Now() < end;) world.Step();
    }
};

} // namespace

TEST_F(SkinElementTest, FollowsTheWindowEvenAfterAnActionHasMovedIt) {
    Wear(Box("bar", "<width>50</width><wunit>percent</wunit>" +
                        Box("knob", "<x>25</x><xunit>percent</xunit><anchor>2</anchor><borderwidth>3</borderwidth>")));
    // The bar is half of 1280, so 640 wide; a quarter of that is 160, counted inwards from the
    // right edge by anchor 2.
    EXPECT_EQ(Place("knob").x, -160);
    // The border of 3 is added on both sides: 100 + 6 by 40 + 6.
    EXPECT_EQ(Element("knob").posTransform->Size(), glm::vec2(106, 46));
    // This is 10 to the right of the authored -160, and that difference is what has to outlast the
    // resize: a quarter of 1280 is 320, and -320 + 10 gives the -310 expected below.
    Element("knob").SetPosition(-150, 0);
    // Four times as wide at the same height: the skin's pixels become twice as large, and twice as many fit across.
    Display::Resize(5120, 720);
    world.Step();
    EXPECT_NEAR(Element("bar").Size().x, 1280, 0.1);
    EXPECT_NEAR(Place("knob").x, -310, 0.1);
}

TEST_F(SkinElementTest, InAnOldSkinPlacesLeadToTheUpperLeftCorner) {
    std::string boxes;
    // The anchors stand for the upper left corner, the middle and the lower right corner of the
    // window. The new value "-80/-" changes x and leaves y as it was.
    for (const char* anchor : {"0", "4", "8"})
        boxes += fmt::format("<element><id>{0}</id><type>rectangle</type><anchor>{0}</anchor><x>-60</x><y>-70</y>"
                             "<width>50</width><height>40</height><borderwidth>5</borderwidth><logicblock>"
                             "<logicproperty>position</logicproperty><expression><newvalue>-80/-</newvalue><condition>"
                             "<logictrigger>variable</logictrigger><variablename>away</variablename>"
                             "<logiccomparison>equal</logiccomparison><comparevalue>true</comparevalue></condition>"
                             "</expression></logicblock></element>",
                             anchor);
    // Loaded without Wear, which would write version 5 and so lose the old way of placing.
    ASSERT_TRUE(Loads({.xml = fmt::format("<skin><version>2</version><variable><name>away</name><type>boolean</type>"
                                          "<initvalue>false</initvalue></variable><elements>{}</elements></skin>",
                                          boxes)}));
    SkinEvents::RunSkin();
    for (float x : {-60, -80}) {
        world.Step();
        for (auto [id, from] : {std::pair("0", glm::vec2(0, 720)), {"4", {640, 360}}, {"8", {1280, 0}}}) {
            // Corner 1 is the upper left one. It lies at the anchor point plus (x, 70) whatever
            // the anchor and the border, first with x from the file and then with the one from
            // logic.
            auto corners = Element(id).posTransform->WorldCorners();
            EXPECT_LT(glm::distance(glm::vec2(corners[1]), from + glm::vec2(x, 70)), 0.1f) << id << " at " << x;
        }
        SkinVariables::SetVariableValue("away", VariableOperation::Set, "true");
    }
}

TEST_F(SkinElementTest, TurnsBackHalfwayInHalfTheTimeAndGivesUpADelayedMove) {
    Wear(Box("door"));
    SkinElement& door = Element("door");
    door.SetPosition(100, 0, {1000, 0, Ease::Linear});
    Pass(0.5);
    EXPECT_NEAR(Place("door").x, 50, 4);
    // Only half of the way has been covered, so the way back takes about 0.5 of the full 1 second
    // and is over after 0.6.
    door.SetPosition(0, 0, {1000, 0, Ease::Linear});
    Pass(0.6);
    EXPECT_EQ(Place("door").x, 0);

    door.SetPositionTransition("100px", "0px", 0, {0, 500});
    Pass(0.2);
    // Comes 0.2 seconds into a delay of 0.5, so the first move must never happen. The loop watches
    // for a whole second, well past the moment at which it was due.
    door.SetPositionTransition("0px", "0px", 0, {0, 500});
    for (int i = 0; i < 10; i++) {
        Pass(0.1);
        EXPECT_EQ(Place("door").x, 0);
    }
}

TEST_F(SkinElementTest, IsGoneOnlyOnceItHasFadedAndStaysHiddenWhateverItsAlpha) {
    Wear(Box("veil"));
    SkinElement& veil = Element("veil");
    veil.SetAlpha(0, {300});
    // The object has to stay active while it fades, or the fade could not be seen.
    EXPECT_TRUE(veil.GetObject().Active());
    Pass(0.4);
    EXPECT_FALSE(veil.GetObject().Active());
    veil.SetVisible(false);
    // Visibility and alpha are separate conditions: a full alpha does not bring back what was
    // hidden, yet it is remembered and holds once the element is visible again.
    veil.SetAlpha(1);
    EXPECT_FALSE(veil.GetObject().Active());
    veil.SetVisible(true);
    EXPECT_TRUE(veil.GetObject().Active());
}

TEST_F(SkinElementTest, AColumnStacksWhatIsShownAndItsFrameFitsIt) {
    Wear(Box("frame", Style("height: fit-content; padding-bottom: 7px") +
                          Box("column", Style("display: flex; gap: 10px; padding: 5px 0") + Box("first") +
                                            Box("second", "<height>60</height><anchor>6</anchor>"))));
    // The padding of 5 comes first, then 40 for "first" and the gap of 10, which puts "second" at
    // 55. The column overrides the anchor of "second".
    EXPECT_EQ(Place("first").y, -5);
    EXPECT_EQ(Place("second").y, -55);
    // 5 + 40 + 10 + 60 + 5 makes a column of 120, and the frame adds its own 7. With "first"
    // hidden its gap goes too: 5 + 60 + 5 + 7 = 77, without a step in between.
    EXPECT_EQ(Element("frame").Size().y, 127);
    Element("first").SetVisible(false);
    EXPECT_EQ(Place("second").y, -5);
    EXPECT_EQ(Element("frame").Size().y, 77);
}

TEST_F(SkinElementTest, HigherZIndexIsDrawnLaterAmongChildrenAndRoots) {
    Wear(Box("top", "<zindex>2</zindex>" + Box("a", "<zindex>5</zindex>") + Box("b", "<zindex>1</zindex>") +
                        Box("c", "<zindex>5</zindex>")) +
         Box("below") + Box("near", Style("vr-distance: 1m")));
    std::string order;
    for (Object* child : Element("top").Content().GetObject().Children()) order += child->Name();
    // "a" and "c" share a z-index and keep the order of the file.
    EXPECT_EQ(order, "bac");
    auto drawn = [](const char* id) { return Element(id).rootCanvasHolder->GetCanvas().order; };
    EXPECT_GT(drawn("top"), drawn("below"));
    // "near" has no z-index of its own, so its distance outweighs the 2 of "top". Moved out to 5,
    // it falls behind even "below".
    EXPECT_GT(drawn("near"), drawn("top"));
    VRScript::ExecuteCommands(nullptr, "setdistance(near, 5)");
    Pass(0.1);
    EXPECT_LT(drawn("near"), drawn("below"));
}

TEST_F(SkinElementTest, SizesThatCannotBeLeaveItEmptyAndTellItsAuthor) {
    // Each width fails in its own way: below zero, finite but far too large, a division by zero,
    // no number at all, and a word that number parsers may accept as not-a-number.
    Wear(Box("negative", "<width>-5</width>") + Box("huge", "<width>1e30</width>") +
         Box("none", "<usewidthcss>1</usewidthcss><widthcss>calc(1 / 0)</widthcss>") +
         Box("word", "<width>wide</width>") + Box("undefined", "<width>nan</width>"));
    for (auto* id : {"negative", "huge", "none", "word", "undefined"}) {
        EXPECT_EQ(Element(id).Size().x, 0) << id;
        EXPECT_TRUE(std::ranges::any_of(mistakes, [&](auto& line) { return line.find(id) != line.npos; })) << id;
    }
}

TEST_F(SkinElementTest, AMaskKeepsItsChildrenOffItsRoundBorderAndItsShadow) {
    // The wall and the sea both reach well past the porthole, so a leak would show green where
    // white, red or blue is expected. With its border the porthole covers x 50 to 162 and y 50 to
    // 102, and its shadow reaches down to 122.
    Wear(Box("wall",
             Paint("#ffffff") + "<width>300</width><height>300</height>" +
                 Box("porthole",
                     "<x>50</x><y>50</y><mask>1</mask><borderwidth>6</borderwidth><borderradius>20"
                     "</borderradius><bordercolor>#ff0000</bordercolor>" +
                         Style("box-shadow: 0 20px #0000ff") +
                         Box("sea", Paint("#00ff00") + "<x>-50</x><y>-50</y><width>250</width><height>250</height>"))));
    Image seen = Seen();
    EXPECT_TRUE(Shows(seen, {106, 720 - 76}, {0, 255, 0}));
    EXPECT_TRUE(Shows(seen, {106, 720 - 53}, {255, 0, 0}));
    // Lies inside a square inner edge, which begins at 56, but on the rounded border: about 14.2
    // from the corner's centre at (70, 70), where the inner radius is 20 - 6 = 14.
    EXPECT_TRUE(Shows(seen, {59, 720 - 61}, {255, 0, 0}));
    EXPECT_TRUE(Shows(seen, {106, 720 - 112}, {0, 0, 255}));
    EXPECT_TRUE(Shows(seen, {106, 720 - 40}, {255, 255, 255}));
}

TEST_F(SkinElementTest, LogicColoursWhatHasNoBackgroundAndTakesTheColourAwayAgain) {
    std::string lit =
        "<logicblock><logicproperty>backgroundcolor</logicproperty><expression><newvalue>#00ff00</newvalue>"
        "<condition><logictrigger>variable</logictrigger><variablename>lit</variablename>"
        "<logiccomparison>equal</logiccomparison><comparevalue>true</comparevalue></condition>"
        "</expression></logicblock>";
    // The row's own blue is switched off and must never appear. The last round shows that the
    // wall's red returns, and not that blue, once the condition fails.
    Wear(Box("wall", Paint("#ff0000") + Box("row", "<backgroundenabled>0</backgroundenabled>"
                                                   "<backgroundcolor>#0000ff</backgroundcolor>" +
                                                       lit)),
         "<variable><name>lit</name><type>boolean</type><initvalue>false</initvalue></variable>");
    for (auto [value, colour] :
         {std::pair("false", glm::ivec3(255, 0, 0)), {"true", {0, 255, 0}}, {"false", {255, 0, 0}}}) {
        SkinVariables::SetVariableValue("lit", VariableOperation::Set, value);
        EXPECT_TRUE(Shows(Seen(), {50, 700}, colour)) << value;
    }
}

TEST_F(SkinElementTest, ABackdropFilterBlursWhatLiesBehindItAndNothingElse) {
    Wear(Box("night", Paint("#000000") + "<width>600</width><height>400</height>") +
         Box("day", Paint("#ffffff") + "<width>300</width><height>400</height>") +
         Box("glass", "<x>200</x><y>100</y><width>200</width><height>100</height>" +
                          Style("backdrop-filter: blur(10px)") +
                          Box("sign", Paint("#ff0000") + "<x>150</x><width>20</width>")));
    Image seen = Seen();
    // The edge between white and black is at x = 300. A Gaussian blur of 10 leaves about 84% white
    // one deviation inside the white half, 0.84 * 255 = 215, and about 16%, or 40, at the same
    // distance on the other side.
    EXPECT_TRUE(Shows(seen, {290, 720 - 150}, {215, 215, 215}, 20));
    EXPECT_TRUE(Shows(seen, {310, 720 - 150}, {40, 40, 40}, 20));
    // Far from that edge the blur changes nothing, and just above the glass the black stays sharp.
    // The sign is a child of the glass, so it is drawn over the blur and not into it.
    EXPECT_TRUE(Shows(seen, {210, 720 - 150}, {255, 255, 255}));
    EXPECT_TRUE(Shows(seen, {305, 720 - 95}, {0, 0, 0}));
    EXPECT_TRUE(Shows(seen, {352, 720 - 120}, {255, 0, 0}));
}

TEST_F(SkinElementTest, WithDepthCorrectionAChildStandsAtItsOwnDistanceAndLooksTheSame) {
    Use(Way::Laser);
    Wear(Box("board", Box("badge", "<x>30</x>" + Style("vr-distance: 1"))));
    // Lets the board come to rest, since the corners are compared with those taken after the
    // correction.
    Pass(1);
    glm::vec3 eye = Element("board").rootCanvasHolder->GetObject().Position();
    auto before = Element("badge").posTransform->WorldCorners();
    Object::Create("Depth").Add<SkinDepthCorrection>();
    Pass(0.2);
    auto after = Element("badge").posTransform->WorldCorners();
    // A corner that moves along its own line from the eye covers the same spot in the view.
    // Halfway along means half the size at half the distance, so nothing seems to change.
    for (size_t i = 0; i < 4; i++) EXPECT_LT(glm::distance(after[i], glm::mix(eye, before[i], 0.5f)), 0.002f);
}

TEST_F(SkinElementTest, AnEditionLeavesRootsOutAndMovesTheNodeMenuOfOneVersion) {
    AppSkinSettings& settings = Customization::Get().appSkinSettings;
    // The list applies to roots only: "child" is not on it and is still built, while "toolbar" is
    // dropped.
    settings.allowElements = {"NodeMenu-VR"};
    settings.nodeMenuY = -100;
    settings.nodeMenuYForVersion = "7.0.5";
    for (auto [version, y] : {std::pair("7.0.5", 100), {"7.1", 0}}) {
        // The version is set after the reset and before the skin is built, because it decides
        // during the build whether the menu is moved. A setting of -100 shows as 100, as y is
        // turned round.
        SkinGlobals::ResetSkin();
        TourState::open.tourDict.Set("appversion", version);
        Wear(Box("NodeMenu-VR", Box("child")) + Box("toolbar"));
        EXPECT_EQ(Place("NodeMenu-VR").y, y);
        EXPECT_TRUE(Has("child"));
        EXPECT_FALSE(Has("toolbar"));
    }
}

TEST_F(SkinElementTest, ItsAuthorHearsOfStylesThatAreOfNoUse) {
    Wear(Box("sign",
             Style("vr-rotation: 0, 90; oops; box-shadow: none; vr-canvas-scale-ref: 800,600; vr-canvas-size: 0,9")));
    // "none" is valid CSS and the scale reference is taken, which leaves three entries to report.
    // The canvas size with a zero is refused and does not replace the 800 by 600 read before it.
    EXPECT_EQ(mistakes.size(), 3);
    EXPECT_EQ(Element("sign").advanced.css_vr_styles.canvasScaleReference, glm::vec2(800, 600));
}

TEST_F(SkinElementTest, AStarStandsForAtLeastOneLetter) {
    Wear(Box("menu") + Box("menu1") + Box("menu12") + Box("plané"));
    // "*1*" needs a letter on both sides of the 1, so only "menu12" fits. The accented letter is
    // more than one byte in UTF-8 but counts as one, hence "plan?" finds it and "plan*?", which
    // needs two, does not.
    for (auto [pattern, count] : {std::pair("menu*", 2u),
                                  {"menu?", 1u},
                                  {"*1*", 1u},
                                  {"menu", 1u},
                                  {"Menu*", 0u},
                                  {"plan?", 1u},
                                  {"plan*?", 0u}})
        EXPECT_EQ(GetSkinElementsById(nullptr, pattern).size(), count) << pattern;
}

TEST_F(SkinElementTest, TheUsersSizeOfSkinsHoldsForOpenHotspotsAtOnce) {
    Wear(Xml("look", "hotspot", Box("plate")));
    // The record has to be complete before CreateSkinHotspots runs, as its skinid chooses the look
    // to build.
    Record& hotspot = (TourState::open.hotspotsDict["n"] = {Record()}).front();
    for (auto [key, value] : {std::pair("id", "h"), {"skinid", "look"}, {"type", "Normal"}}) hotspot.Set(key, value);
    SkinGlobals::Build().StartRoutine(CreateSkinHotspots("n", 0));
    auto width = [this] {
        world.Step();
        auto corners = Element("plate").posTransform->WorldCorners();
        // Corners 0 and 3 are the ends of the lower edge. Only the ratio of two such widths is
        // checked, so the scale of the canvas does not matter.
        return glm::distance(corners[0], corners[3]);
    };
    float before = width();
    // Nothing is built again after this, so the open hotspot itself has to follow the preference.
    preferences.skinScale.SetForThisRun(2);
    EXPECT_NEAR(width() / before, 2, 0.01);
}

TEST_F(SkinElementTest, OtherDevicesLearnWhichActionHasGivenATextAndNeverItsWords) {
    auto give = [](std::string_view type, std::string_view value, std::string_view target) {
        return fmt::format("<action><source>click</source><type>{}</type><actionvalue>{}</actionvalue><actiontarget>{}"
                           "</actiontarget></action>",
                           type, value, target);
    };
    // In "part" a show action stands before the one that sets the text, so the change must tell
    // which action it was and not just which element.
    Wear(Xml("look", "hotspot",
             Xml("part", "container", give("show", "", "words") + give("settext", "About $(hs)", "words"))) +
         Xml("words", "text", "<text><![CDATA[Nothing yet]]></text>") + Xml("other", "text") +
         Xml("button", "container", give("settext", "Help", "words") + give("settext", "Secret", "other")));
    for (auto [node, title] : {std::pair("hall", "the hall's cat"), {"yard", "the yard's cat"}}) {
        Record& mark = TourState::open.hotspotsDict[node].emplace_back();
        for (auto [key, value] : {std::pair("id", "m1"), {"skinid", "look"}, {"type", "Normal"}, {"title", title}})
            mark.Set(key, value);
    }
    // Clears the marks of the previous node and steps once before building the next, since both
    // nodes use the id "m1".
    auto enter = [&](const char* node) {
        SkinGlobals::ResetHotspots();
        world.Step();
        SkinGlobals::Build().StartRoutine(CreateSkinHotspots(node, 0));
        world.Run(0.1);
    };
    SkinElement& words = Element("words");
    auto shown = [&] { return words.elementComponent->Content().value_or(""); };
    const ElementLook first = ElementLook::Of(words);
    const std::string authored = shown();
    // Clicks, notes the difference from the authored look, and puts that look back, so that each
    // change is measured from the same start and can be applied alone later.
    auto changesBy = [&](std::string_view id) {
        Element(id).elementActions->HandleActions("click");
        Json changes = first.ChangesTo(ElementLook::Of(words));
        first.ApplyTo(words);
        EXPECT_EQ(shown(), authored);
        return changes;
    };
    enter("hall");
    Json byMark = changesBy("part"), byButton = changesBy("button");
    // The title is where "cat" comes from, so a change holding the finished text would be caught
    // here.
    EXPECT_EQ(WriteJson(byMark).find("cat"), std::string::npos);
    enter("yard"); // it has a mark of the same name
    // The open mark "m1" now belongs to the yard. The hall's title can only appear if the change
    // also names the node it came from.
    first.With(byMark).ApplyTo(words);
    EXPECT_EQ(shown(), "About the hall's cat");
    first.With(byButton).ApplyTo(words);
    EXPECT_EQ(shown(), "Help");

    // Actions count from 0, so this points at the button's second one, which sets "Secret" on
    // "other". Applied to "words" it must be ignored, and the text stays as it was.
    byButton["content"]["action"] = 1;
    first.With(byButton).ApplyTo(words);
    EXPECT_EQ(shown(), "Help") << "what is meant for another element is not shown";
}

TEST_F(SkinElementTest, AStyleSheetSizesTheCanvasesInSpaceOfItsOwnSkinOnly) {
    Use(Way::Laser);
    // The first rule stands inside a comment and the one for p concerns something else, so only
    // the last sets the size. An element's own style goes before the sheet.
    Wear(Box("usual") + Box("own", Style("vr-canvas-size: 300, 200")),
         "<embeddedstylesheet>/* .lumo { vr-canvas-size: 1, 1 } */ p { color: red }"
         ".lumo { vr-canvas-size: 1920px, 1080px }</embeddedstylesheet>");
    EXPECT_EQ(Element("usual").rootCanvasHolder->Size(), glm::vec2(1920, 1080));
    EXPECT_EQ(Element("own").rootCanvasHolder->Size(), glm::vec2(300, 200));
    // Viewport units follow the canvas of the element: half of 1920 is 960, and half of 200 is
    // 100.
    EXPECT_EQ(Element("usual").ParseCSSValue("50vw", 0), 960);
    EXPECT_EQ(Element("own").ParseCSSValue("50vh", 0), 100);
    // A width of zero is refused and the open comment must not stop the reading. The size falls
    // back to the setting, so the sheet of the previous skin has no effect either.
    Wear(Box("usual"), "<embeddedstylesheet>.lumo { vr-canvas-size: 0, 1080 } /* open</embeddedstylesheet>");
    EXPECT_EQ(Element("usual").rootCanvasHolder->Size(), Customization::Get().appSkinSettings.canvasSize);
}

TEST_F(SkinElementTest, InSpaceABackdropLiesBehindAllOthersAndATipDoesNot) {
    Use(Way::Laser);
    std::string whole = "<width>100</width><wunit>percent</wunit><height>100</height><hunit>percent</hunit>";
    // The backdrop comes after the panel in the file and would normally be drawn over it; filling
    // the canvas both ways is what sends it to the back.
    Wear(Box("panel", Paint("#ffffff")) + Box("backdrop", Paint("#000000") + whole) +
         Box("tip", Paint("#ffffff") + "<width>50</width><wunit>percent</wunit>" + Style("vr-tooltip: true")));
    auto drawn = [](const char* id) { return Element(id).rootCanvasHolder->GetCanvas().order; };
    EXPECT_LT(drawn("backdrop"), drawn("panel"));
    EXPECT_GT(drawn("tip"), drawn("panel"));
    EXPECT_EQ(Element("tip").Size().x, SkinGlobals::RootCanvas.x / 2);
}

TEST(CssVRStyles, ReadsShadowsSidesAndSizes) {
    // Commas mean different things here: they part shadows but not the numbers inside rgba(), part
    // the two sizes, and serve as the decimal point in "1,5m".
    CssVRStyles styles(
        "box-shadow: 2px 4px 6px -3px rgba(0, 0, 0, 0.5), 9px 9px red; margin: 10px auto; margin-left: 5;"
        "vr-canvas-size: 1920px, 1080px; vr-distance: 1,5m; vr-magnify: off;"
        "text-shadow: 1px 1px 2px rgb(255, 0, 0), -1px 0 #000000");
    ASSERT_TRUE(styles.textShadow && styles.textShadow->size() == 2);
    EXPECT_EQ(styles.textShadow->front().color, Colour(1, 0, 0, 1));
    EXPECT_EQ(styles.textShadow->back().offset, glm::vec2(-1, 0));
    ASSERT_TRUE(styles.boxShadow);
    // Of several box shadows only the first is kept, and its negative spread becomes 0. Text
    // shadows are all kept.
    EXPECT_EQ(styles.boxShadow->offset, glm::vec2(2, 4));
    EXPECT_EQ(styles.boxShadow->spread, 0);
    EXPECT_NEAR(styles.boxShadow->color.a, 0.5, 0.01);
    // The order is top, right, bottom, left. "auto" counts as 0, and the later margin-left
    // replaces the left side alone, even without a unit.
    EXPECT_EQ(styles.margin, glm::vec4(10, 0, 10, 5));
    EXPECT_EQ(styles.canvasScaleReference, glm::vec2(1920, 1080));
    EXPECT_EQ(styles.distance, 1.5f);
    EXPECT_FALSE(styles.showInMagnifier);
}

} // namespace lumora
