#include "panorama/HotspotTour.h"
#include "skin/SkinWorld.h"
#include "state/skin/SkinTriggers.h"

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

    const std::string door = SkinWorld::Xml(
        "ht_node", "hotspot",
        SkinWorld::Xml("plate", "rectangle", "<backgroundenabled>1</backgroundenabled>") +
            "<action><source>click</source><type>gotonext</type><actionvalue>$(hu)</actionvalue></action>");
};

TEST_F(SkinHotspots, EachHotspotGetsItsTemplateOrThePlayersMark) {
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
    EXPECT_LT(glm::distance(seen, Euler(-10, -20, 0) * glm::vec3(0, 0, 1)), 0.01f);

    Click(SkinWorld::Element("plate").Content().GetObject());
    WaitFor("garden");
    EXPECT_FALSE(SkinWorld::Has("plate"));
}

TEST_F(SkinHotspots, ASkinWithoutTemplatesTakesNoMarkAway) {
    Customization::Get().appSkinSettings.ignoreUnknownSkinId = true;
    Add("door", {{"skinid", "ht_node"}});
    Wear(SkinWorld::Xml("logo", "rectangle"));
    Open();
    EXPECT_TRUE(SkinLoadState::skinLoaded && Find("door"));
}

TEST_F(SkinHotspots, NothingOfPastNodesIsKept) {
    for (auto* node : {"hall", "garden"}) Add(fmt::format("door of {}", node), {{"skinid", "ht_node"}}, node);
    Wear(door);
    for (auto* node : {"hall", "garden", "hall", "hall"}) {
        Open(node);
        world.Run(1);
        EXPECT_EQ(SkinGlobals::ElementCount(), 2u);
        EXPECT_EQ(SkinGlobals::PanoElementsDict.size(), 1u);
        EXPECT_EQ(SkinGlobals::HotspotHolder->Children().size(), 1u);
        EXPECT_EQ(SkinTriggers::data.numpoinths, 1);
    }
}

TEST_F(SkinHotspots, ManyTakeSomeFramesBehindTheBlackView) {
    for (int i = 0; i < 9; i++) Add(fmt::format("door {}", i), {{"skinid", "ht_node"}});
    std::map<long, int> builtInFrame;
    Subscription building = SkinCreator::onHotspotBuilt.Add([&](auto&&...) {
        builtInFrame[Time::Frame()]++;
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
    EXPECT_NEAR(Shown("near")->hotspot->pan, 0.6, 0.01);
    EXPECT_NEAR(glm::distance(Shown("near")->GetObject().Position(), rig.head->Position()), 3, 0.1);
}

} // namespace
} // namespace lumora
