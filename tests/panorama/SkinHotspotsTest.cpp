/*
 * Checks how hotspots of a tour are shared between the skin and the player. A hotspot whose skinid
 * names a template of the skin is built from it and found with Shown(); others get the player's
 * own mark, found with Find(). Tests add records, start loading a skin with Wear() and open the
 * node, which builds the marks. Since Wear() does not wait, the order of the skin's loading, the
 * building of marks and the "loaded" event is itself under test. OpenedThings adds a way to
 * compare what a click opens, whoever made the mark.
 */
#include "foundation/ports/EventManager.h"
#include "foundation/values/ViewAngles.h"
#include "panorama/HotspotTour.h"
#include "skin/SkinWorld.h"
#include "state/skin/SkinTriggers.h"
#include "ui/widgets/OnScreenKeyboard.h"
#include "ui/widgets/VRInputField.h"

namespace lumora {
namespace {

struct SkinHotspots : HotspotTour {
    SkinHotspots() { SkinGlobals::Build(); }
    ~SkinHotspots() override { SkinLoadState::ResetSkin(); }

    /// Loads a skin without waiting for it, as a tour does.
    static void Wear(const std::string& elements) {
        SkinLoader::Load({.xml = "<skin><elements>" + elements + "</elements></skin>"});
    }
    static SkinElement* Shown(const std::string& id) { return SkinGlobals::PanoElementsDict[id].Get(); }

    // A template whose plate leads to $(hu), which becomes the url of the hotspot it is built for.
    // With the url {garden}, a click goes to the garden.
    const std::string door = SkinWorld::Xml(
        "ht_node", "hotspot",
        SkinWorld::Xml("plate", "rectangle", "<backgroundenabled>1</backgroundenabled>") +
            "<action><source>click</source><type>gotonext</type><actionvalue>$(hu)</actionvalue></action>");
};

TEST_F(SkinHotspots, EachHotspotGetsItsTemplateOrThePlayersMark) {
    // The four differ in one respect each: the first fits the template; _NoVR keeps the second
    // from appearing at all; the third is a 3D model, which the skin does not build; the fourth
    // names a template the skin lacks, so the player marks it.
    Add("door", {{"skinid", "ht_node"}, {"pan", "20"}, {"tilt", "10"}, {"url", "{garden}"}});
    Add("door_NoVR", {{"skinid", "ht_node"}});
    Add("statue", {{"skinid", "ht_node"}, {"x_mode", "3dmodel"}});
    Add("note", {{"skinid", "ht_info"}, {"pan", "-20"}, {"title", "Note"}});
    Wear(door);
    Open();
    ASSERT_TRUE(Shown("door"));
    EXPECT_FALSE(Find("door") || Shown("door_NoVR") || Find("door_NoVR") || Shown("statue") || Shown("note"));
    EXPECT_TRUE(Find("note"));
    glm::vec3 seen = Normalised(Shown("door")->GetObject().Position() - rig.head->Position());
    // Pan 20 and tilt 10 become a rotation with both signs turned, because pan grows to the left
    // and tilt upwards.
    EXPECT_LT(glm::distance(seen, Euler(-10, -20, 0) * glm::vec3(0, 0, 1)), 0.01f);

    Click(SkinWorld::Element("plate").Content().GetObject());
    WaitFor("garden");
    EXPECT_FALSE(SkinWorld::Has("plate"));
}

/// What is open after a click on a mark of the player, an area, and a mark of the skin.
struct OpenedThings : SkinHotspots {
    OpenedThings() {
        // Modes with a medium get an opener that just notes the medium's name, so a click shows
        // what would open without opening it. The modes are shared by the whole program, so the
        // real openers are kept aside.
        for (auto* mode : HotspotMode::All())
            if (!mode->medium.empty()) {
                auto note = [this, mode](auto&&...) {
                    opened += mode->medium;
                    return nullptr;
                };
                openers.emplace_back(const_cast<HotspotMode*>(mode), mode->open);
                openers.back().first->open = note;
            }
    }
    ~OpenedThings() override {
        // Must happen before the fixture is gone, because the noting openers hold its address.
        for (auto& [mode, open] : openers) mode->open = open;
    }

    /// The same thing in three places, and in a row of its own in the skin's report.
    void AddEverywhere(Values link) {
        Add("mark", {{"pan", "-20"}});
        Add("area", {{"type", "Poly"}, {"polytype", "polystring"}, {"vertices", "-5|-5|5|-5|5|5|-5|5"}});
        Add("skin", {{"pan", "20"}, {"skinid", "ht_node"}});
        // Goes over the hall's whole list, so the three records carry the same link and differ
        // just in place and kind.
        for (Record& record : TourState::open.hotspotsDict["hall"])
            for (auto& [key, value] : link) record.Set(key, value);
    }
    std::string OpenedAt(float pan) {
        opened.clear();
        asked.clear();
        // The detour through the garden makes the hall load afresh, with the records and the skin
        // as they are now.
        Open("garden");
        Open();
        glm::vec2 place = Camera::Main()->WorldToScreen(rig.head->Position() + PanTiltPoint(pan, 0, 9));
        world.input.MoveMouse(place + glm::vec2(9, -9)); // the skin's plate begins there
        world.Run(0.3);
        Click();
        // Everything the click caused is joined into one string, so a second effect shows up too:
        // a picture together with the menu script reads "Imagemenu".
        std::string open = opened + Join(asked, " ");
        // The change of node may still be under way or already done; either counts.
        if (!NodeState::nodeToLoad.empty() || NodeState::currentNodeId != "hall") open += "node";
        for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>())
            if (hotspot->IsOpen()) open += "text";
        // Lets a change of node finish, so that the next call does not begin in the middle of one.
        EXPECT_TRUE(world.StepUntil([] { return NodeState::nodeToLoad.empty(); }));
        return open;
    }

    const std::string link = SkinWorld::Xml(
        "ht_node", "hotspot",
        SkinWorld::Xml("plate", "rectangle",
                       "<backgroundenabled>1</backgroundenabled><action><source>click</source><type>gotourl</type>"
                       "<actionvalue>$(hu)</actionvalue></action>"));
    std::string opened;
    std::vector<std::pair<HotspotMode*, decltype(HotspotMode::open)>> openers;
};

TEST_F(OpenedThings, AreTheSameWhateverNamesThem) {
    // Each link is written twice, in the x_ fields and as the plain url that the skin's template
    // uses. Both must lead to the same thing.
    struct Kind {
        Values link;
        std::string opens;
        bool alsoFromSkin = false;
    };
    const Kind kinds[] = {
        {{{"x_mode", "node"}, {"x_targetnode", "garden"}, {"url", "{garden}"}}, "node", true},
        {{{"x_mode", "image"}, {"x_url", "a.jpg"}, {"url", "a.jpg"}}, "Image"},
        {{{"x_mode", "video"}, {"x_url", "a.mp4"}, {"url", "a.mp4"}}, "Video"},
        {{{"x_mode", "audio"}, {"x_url", "a.ogg"}, {"url", "a.ogg"}}, "Audio"},
        {{{"x_mode", "pdf"}, {"x_url", "a.pdf"}, {"url", "a.pdf"}}, "Pdf"},
        {{{"x_mode", "url"}, {"x_url", "a.html"}, {"url", "a.html"}}, "Web"},
        {{{"x_mode", "menu"}, {"url", "menu"}}, "menu"},
        {{{"x_mode", "command"}, {"x_url", "menu()"}, {"url", "cmd:menu"}}, "menu"},
        {{{"description", "Words"}}, "text"},
    };
    std::string told;
    Subscription listening = EventManager::onAuthorError.Add([&](auto& text) { told += text; });
    for (auto& kind : kinds) {
        SCOPED_TRACE(kind.opens);
        TourState::open.hotspotsDict.clear();
        AddEverywhere(kind.link);
        // Without a skin, loading is marked as settled, so the node need not wait for one. This
        // gives the first check a tour that has no skin.
        SkinLoadState::ResetSkin();
        SkinLoadState::MarkSkinLoadSettled(false);
        EXPECT_EQ(OpenedAt(0), kind.opens) << "an area without a skin";
        Wear(link);
        // Drops what the first check may have told, so the text belongs to the visits with this
        // skin.
        told.clear();
        EXPECT_EQ(OpenedAt(-20), kind.opens) << "a mark of the player";
        EXPECT_EQ(OpenedAt(0), kind.opens) << "an area";
        // From the template's gotourl, just a node opens. For the other kinds nothing does, and
        // the author is told why; the kind with a description but no url gives no cause for that.
        EXPECT_EQ(OpenedAt(20), kind.alsoFromSkin ? kind.opens : "") << "a mark of the skin";
        bool hasLink = std::ranges::any_of(kind.link, [](auto& entry) { return entry.first == "url"; });
        EXPECT_EQ(told.find("a skin opens only the tour's own places") != told.npos, hasLink && !kind.alsoFromSkin);
    }
}

TEST_F(OpenedThings, AnAreasScriptRunsOnceAndWhatStandsForItOpensItsPicture) {
    const std::string proxy = "<hotspotproxy>area</hotspotproxy>",
                      action = "<action><source>{}</source><type>show</type><actiontarget>sign</actiontarget></action>";
    // The sign covers the area. If it acts on "enter", a click passes through to the area's
    // picture; if it has a click action of its own, the picture stays shut. The area's script runs
    // once in both cases.
    for (auto [acts, opens] : {std::pair("enter", "Image"), {"click", ""}}) {
        TourState::open.hotspotsDict.clear();
        AddEverywhere({{"x_mode", "image"}, {"x_url", "a.jpg"}, {"lumo_h_onclick", "menu()"}});
        Wear(SkinWorld::Xml("sign", "rectangle", proxy + fmt::format(fmt::runtime(action), acts)));
        EXPECT_EQ(OpenedAt(0), std::string(opens) + "menu") << acts;
    }
}

TEST_F(SkinHotspots, AQuestionIsAskedByThePlayerWhereTheTemplateTakesNoAnswer) {
    const std::string question = R"({"MultipleChoice": {}})";
    Add("asked", {{"skinid", "ht_info"}, {"x_mode", "question"}, {"lumo_question", question}});
    Add("shown", {{"skinid", "ht_quiz"}, {"x_mode", "question"}, {"lumo_question", question}});
    Add("note", {{"skinid", "ht_info"}});
    // The first template has nothing that confirms an answer, so a question with it falls to the
    // player, while a plain note with the same template stays with the skin. The second calls
    // quiz.confirmAnswer() and may keep its question.
    Wear(SkinWorld::Xml("ht_info", "hotspot", SkinWorld::Xml("sign", "rectangle")) +
         SkinWorld::Xml("ht_quiz", "hotspot",
                        "<action><source>click</source><type>gotourl</type><actionvalue>vrscript:quiz.confirmAnswer()"
                        "</actionvalue></action>"));
    Open();
    EXPECT_TRUE(Find("asked") && !Shown("asked"));
    EXPECT_TRUE(Shown("shown") && Shown("note") && !Find("shown") && !Find("note"));
}

TEST_F(SkinHotspots, WhatAScriptHasHiddenStaysSoWhateverTheLogicSays) {
    Add("door", {{"skinid", "ht_node"}});
    SkinLoader::Load({.xml = "<skin><variable><name>popup</name><type>boolean</type><initvalue>false</initvalue>"
                             "</variable><elements>" +
                             SkinWorld::Xml("ht_node", "hotspot", R"(<logicblock><logicproperty>visible</logicproperty>
        <expression><newvalue>0</newvalue><condition><logictrigger>variable</logictrigger><variablename>popup</variablename>
        <logiccomparison>equal</logiccomparison><comparevalue>true</comparevalue></condition></expression></logicblock>)") +
                             "</elements></skin>"});
    Open();
    auto usePopup = [this] {
        // Takes the logic through both results and ends on false, where it wants the mark visible.
        // While popup is true the mark must be hidden, whatever scripts have said.
        for (auto* open : {"true", "false"}) {
            SkinVariables::SetVariableValue("popup", VariableOperation::Set, open);
            world.Step();
            EXPECT_TRUE(*open == 'f' || !Shown("door")->GetObject().Active());
        }
    };
    usePopup();
    EXPECT_TRUE(Shown("door")->GetObject().Active());
    VRScript::GetElement("door")->Hide();
    // The logic returns to visible here, but must not undo the script's Hide().
    usePopup();
    EXPECT_FALSE(Shown("door")->GetObject().Active());
    VRScript::GetElement("door")->Show();
    EXPECT_TRUE(Shown("door")->GetObject().Active());
}

TEST_F(SkinHotspots, ASkinWithoutTemplatesTakesNoMarkAway) {
    // Even with this setting the door keeps the player's mark, because the skin brings no template
    // at all.
    Customization::Get().appSkinSettings.ignoreUnknownSkinId = true;
    Add("door", {{"skinid", "ht_node"}});
    Wear(SkinWorld::Xml("logo", "rectangle"));
    Open();
    EXPECT_TRUE(SkinLoadState::skinLoaded && Find("door"));
}

TEST_F(SkinHotspots, NothingOfPastNodesIsKept) {
    for (auto* node : {"hall", "garden"}) Add(fmt::format("door of {}", node), {{"skinid", "ht_node"}}, node);
    Wear(door);
    // The hall comes twice in a row at the end, so that loading the same node again is covered as
    // well.
    for (auto* node : {"hall", "garden", "hall", "hall"}) {
        Open(node);
        world.Run(1);
        // The two are the mark and its plate. Any leftover from the node before would raise one of
        // these counts.
        EXPECT_EQ(SkinGlobals::ElementCount(), 2u);
        EXPECT_EQ(SkinGlobals::PanoElementsDict.size(), 1u);
        EXPECT_EQ(SkinGlobals::HotspotHolder->Children().size(), 1u);
        EXPECT_EQ(SkinTriggers::data.numpoinths, 1);
    }
}

TEST_F(SkinHotspots, HearOnceInEachPlaceThatItIsLoaded) {
    // The mark has the name of its node, so the listener can look it up by the current node.
    for (auto* node : {"hall", "garden"}) Add(node, {{"skinid", "ht_node"}}, node);
    std::string heard;
    Subscription listening = SkinEvents::onActionSource.Add([&](auto& source) {
        if (source == "loaded") heard += Shown(NodeState::currentNodeId) ? "with its mark" : "before its mark";
    });
    Wear(door);
    for (auto* node : {"hall", "garden", "garden", "hall"}) {
        Open(node);
        // The exact text proves two things: a second event would double it, and one raised before
        // the marks were built would read differently.
        EXPECT_EQ(std::exchange(heard, {}), "with its mark") << node;
    }
    tour.LosePictures("garden");
    // Open() is not used here, since the viewer does not arrive: the pictures are missing and the
    // tour goes back to the hall.
    LoadTourData::OpenPanorama("garden");
    ASSERT_TRUE(world.StepUntil([&] { return !asked.empty(); }) && world.Logged("No picture of node garden"));
    WaitFor("hall");
    EXPECT_EQ(heard, "with its mark") << "back from one that did not open";
}

TEST_F(SkinHotspots, APlaceThatLeadsOnWhenItIsLoadedStartsNothingInTheNextOne) {
    TourState::open.panoDict["hall"].Set("userdata_custom_lumo_n_onstart", "menu()");
    // Leaves the hall from inside its own "loaded" event, before its start script has had its
    // turn.
    Subscription leading = SkinEvents::onActionSource.Add([](auto& source) {
        if (source == "loaded" && NodeState::currentNodeId == "hall") LoadTourData::OpenPanorama("garden");
    });
    Wear(door);
    Open("garden");
    LoadTourData::OpenPanorama("hall");
    world.Run(5);
    // Had the hall's script still run, this would read "gardenmenu".
    EXPECT_EQ(NodeState::currentNodeId + Join(asked, " "), "garden");
}

TEST_F(SkinHotspots, ThatLeadOnByThemselvesDoSoOnceWhereTheNextPlaceFails) {
    tour.LosePictures("garden");
    int failed = 0;
    Subscription counting = EventManager::onTourNodeFailed.Add([&](auto&, auto&) { failed++; });
    // Both ways to lead on are tried. After the failure the viewer is back in the hall, and if its
    // marks acted on "loaded" again, the two nodes would go round without end.
    for (auto* leadsOn : {"<type>gotonext</type><actionvalue>{garden}</actionvalue>",
                          "<type>gotourl</type><actionvalue>vrscript:goto(garden)</actionvalue>"}) {
        TourState::open.hotspotsDict.clear();
        Add("door", {{"skinid", "ht_node"}});
        Wear(SkinWorld::Xml("ht_node", "hotspot", fmt::format("<action><source>loaded</source>{}</action>", leadsOn)));
        Open();
        ASSERT_TRUE(world.StepUntil([&] { return failed > 0; }) && world.Logged("No picture of node garden"))
            << leadsOn;
        // Time enough for further attempts; the count must still be one.
        world.Run(3);
        EXPECT_EQ(std::exchange(failed, 0), 1) << leadsOn;
        EXPECT_EQ(NodeState::currentNodeId, "hall");
    }
}

TEST_F(SkinHotspots, ManyTakeSomeFramesBehindTheBlackView) {
    for (int i = 0; i < 9; i++) Add(fmt::format("door {}", i), {{"skinid", "ht_node"}});
    std::map<long, int> builtInFrame;
    Subscription building = SkinCreator::onHotspotBuilt.Add([&](auto&&...) {
        builtInFrame[Time::Frame()]++;
        // Makes each mark seem to take 11 milliseconds. Nine of them are expected in five frames,
        // as with two in each of four frames and one in the last.
        world.clock->Advance(0.011);
        EXPECT_TRUE(StateManager::fadeState == FadeState::Black);
    });
    Wear(door);
    Open();
    EXPECT_EQ(SkinGlobals::PanoElementsDict.size(), 9u);
    EXPECT_EQ(builtInFrame.size(), 5u);
}

TEST_F(SkinHotspots, TwoEyesTellHowFarAwayOneIs) {
    TourState::open.stereoPairs = true;
    TourState::open.eyeNodePairs = {{"hall", "garden"}};
    Add("near", {{"skinid", "ht_node"}, {"x_url", "a.png"}, {"pan", "0"}});
    Add("near", {{"skinid", "ht_node"}, {"x_url", "a.png"}, {"pan", "1.2"}}, "garden");
    Wear(door);
    Open();
    ASSERT_TRUE(Shown("near"));
    // The pans of the two eyes, 0 and 1.2, meet in the middle at 0.6. Their difference gives the
    // distance: 1.2 degrees are 0.0209 radians, which at a distance of 3 span about 0.063, roughly
    // the space between two eyes.
    EXPECT_NEAR(Shown("near")->hotspot->pan, 0.6, 0.01);
    EXPECT_NEAR(glm::distance(Shown("near")->GetObject().Position(), rig.head->Position()), 3, 0.1);
}

TEST_F(SkinHotspots, AFieldOnACardOpensItsOwnKeysWhileNoQuestionIsOpen) {
    struct Keys : OnScreenKeyboard {
        // Takes the place of the on-screen keyboard and notes which field asks for it.
        Keys() { PlugIn(); }
        void ShowKeyboard(VRInputField& field, glm::vec3) override { typesInto = field; }
        Ref<VRInputField> typesInto;
    } keys;
    Add("guests", {{"skinid", "ht_book"}});
    Wear(SkinWorld::Xml("ht_book", "hotspot", SkinWorld::Xml("name", "text", "<cssclasses>inputfield</cssclasses>")));
    Open();
    Object& field = SkinWorld::Element("name").GetObject().GetBelow<VRInputField>()->GetObject();
    world.Run(0.5);
    // A tap has to last for some frames, so the world runs between touching down and lifting.
    world.input.TouchDown(0, *pointers.MiddleOf(field));
    world.Run(0.1);
    world.input.TouchUp(0);
    world.Run(0.1);
    EXPECT_EQ(keys.typesInto, field.Get<VRInputField>());
}

} // namespace
} // namespace lumora
