#include "panorama/LoadTourData.h"

#include "engine/graphics/Drawable.h"
#include "engine/pointers/Pointers.h"
#include "engine/xr/Headset.h"
#include "foundation/Dialogs.h"
#include "foundation/EventManager.h"
#include "foundation/GuidedSession.h"
#include "foundation/StartupFlags.h"
#include "foundation/StateManager.h"
#include "foundation/ViewAngles.h"
#include "panorama/CubeBuilder.h"
#include "skin/state/SkinLoadState.h"
#include "support/FreshDevice.h"
#include "support/PlainTour.h"
#include "tour/state/NodeObjects.h"
#include "xr/CameraRig.h"

#include <gtest/gtest.h>

namespace lumora {

namespace {

constexpr glm::u8vec3 red{255, 0, 0}, green{0, 255, 0};

struct ToldMessages : Dialogs {
    ToldMessages() { PlugIn(); }
    void ShowError(std::string_view, std::string_view title, float, std::function<void()> onOk, std::function<void()>,
                   std::string_view) override {
        titles.emplace_back(title);
        tryAgain = std::move(onOk);
    }
    std::vector<std::string> titles;
    std::function<void()> tryAgain;
};

class LoadTourDataTest : public testing::Test {
protected:
    LoadTourDataTest() {
        Preferences::Init();
        SplashController::splashFinished = true;
        SkinLoadState::MarkSkinLoadSettled(false);
        StateManager::appState = AppState::Tour;
        CubeBuilder::BuildHolders();
        BuildCameraRig();
        Object::Create("TourManager").Add<LoadTourData>();
        tour.AddNode("red", red, {{"userdata_title", "The red room"}, {"view_start_pan", "90"}});
        tour.AddNode("green", green, {{"userdata_title", "The green room"}});
    }
    ~LoadTourDataTest() {
        ResetStartupFlags();
        SkinLoadState::ResetSkin();
        StateManager::Reset();
    }

    /// Whether the node ends up in front of the viewer.
    bool Opens(const std::string& node, const std::string& targetPan = {}) {
        LoadTourData::OpenPanorama(node, targetPan);
        return Arrives(node);
    }
    bool Arrives(const std::string& node) {
        return world.StepUntil([&] {
            return NodeState::currentNodeId == node && NodeState::extrasLoaded &&
                   StateManager::fadeState == FadeState::Visible;
        });
    }
    /// The pictures that stand around the viewer.
    size_t Tiles() const { return NodeObjects::DummyLeft->GetAllBelow<MeshRenderer>().size(); }

    FreshDevice world;
    Pointers pointers;
    Headset headset;
    PlainTour tour;
    ToldMessages messages;
};

} // namespace

TEST_F(LoadTourDataTest, OneNodeAfterTheOther) {
    std::vector<std::string> told;
    auto changed = EventManager::onTourNodeChanged.Add([&](auto& node, auto& title) { told.push_back(node + title); });
    auto complete = EventManager::onTourExtrasLoaded.Add([&](auto& node, auto&) { told.push_back(node); });

    ASSERT_TRUE(Opens("red")) << world.LogText();
    EXPECT_EQ(Tiles(), 6u);
    EXPECT_NEAR(GetCameraPan(), 90, 0.01);

    Ref<Object> placed = Object::Create("picture in the red room", *NodeObjects::DummyBoth);
    NodeObjects::panoObjects.push_back(placed);
    ASSERT_TRUE(Opens("green", "-45"));
    EXPECT_EQ(Tiles(), 6u);
    EXPECT_NEAR(GetCameraPan(), -45, 0.01);
    EXPECT_FALSE(placed);
    EXPECT_EQ(NodeState::previousTourNode, "red");
    EXPECT_EQ(told, (std::vector<std::string>{"redThe red room", "red", "greenThe green room", "green"}));
    EXPECT_TRUE(messages.titles.empty());
}

TEST_F(LoadTourDataTest, ANodeWithoutPicturesLeavesTheUserWhereHeWas) {
    ASSERT_TRUE(Opens("red"));
    for (auto* node : {"red", "green"}) tour.LosePictures(node);
    std::string failed;
    auto listening = EventManager::onTourNodeFailed.Add([&](auto& node, auto&) { failed = node; });

    LoadTourData::OpenPanorama("green");
    ASSERT_TRUE(world.StepUntil([&] { return !failed.empty(); }));
    ASSERT_TRUE(Arrives("red"));
    EXPECT_NEAR(GetCameraPan(), 90, 0.01);
    EXPECT_EQ(messages.titles, std::vector<std::string>{"The green room did not load"});
    EXPECT_TRUE(world.Logged("No picture of node green has come"));

    tour.Paint("green", green);
    messages.tryAgain();
    EXPECT_TRUE(Arrives("green"));
}

TEST_F(LoadTourDataTest, TheFirstNodeIsShownEvenWithoutPictures) {
    tour.LosePictures("red");
    EXPECT_TRUE(Opens("red"));
    EXPECT_TRUE(NodeState::TilesMissing());
    EXPECT_EQ(messages.titles, std::vector<std::string>{"The red room did not load"});
    EXPECT_TRUE(world.Logged("No picture of node red has come"));
}

TEST_F(LoadTourDataTest, ALinkThatLeadsNowhereChangesNothing) {
    ASSERT_TRUE(Opens("red"));
    LoadTourData::OpenPanorama("cellar");
    EXPECT_EQ(StateManager::fadeState, FadeState::Visible);
    EXPECT_EQ(messages.titles, std::vector<std::string>{"The place is not there"});
    EXPECT_TRUE(world.Logged("cellar"));
    EXPECT_TRUE(Opens("green"));
}

TEST_F(LoadTourDataTest, TheNewestWishCounts) {
    LoadTourData::OpenPanorama("red");
    world.Step();
    LoadTourData::OpenPanorama("green");
    EXPECT_TRUE(Arrives("green"));
    world.Run(3);
    EXPECT_EQ(NodeState::currentNodeId, "green");
    EXPECT_EQ(Tiles(), 6u);
}

TEST_F(LoadTourDataTest, WhoeverIsLedFollowsTheGuideAlone) {
    struct Led : GuidedSession {
        Led() { PlugIn(); }
        SessionStatus Status() const override { return {.available = true, .joined = true, .following = true}; }
    } session;
    LoadTourData::OpenPanorama("red", {}, false, PanoramaCaller::Session);
    ASSERT_TRUE(Arrives("red"));
    LoadTourData::OpenPanorama("green");
    EXPECT_EQ(StateManager::fadeState, FadeState::Visible);
    EXPECT_TRUE(NodeState::nodeToLoad.empty());
}

} // namespace lumora
