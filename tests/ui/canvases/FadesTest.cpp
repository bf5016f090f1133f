/*
 * Checks the fades, the reveal of a node and the loading ring in a simulated interface world. The
 * tests change shared static state, step simulated time and then read the fade state, the pointer
 * hits and the named objects. Since that state belongs to no object of the fixture, the order of
 * calls within each test matters.
 */
#include "ui/canvases/Fades.h"

#include "foundation/ports/ViewDistances.h"
#include "state/skin/SkinLoadState.h"
#include "support/PlainTour.h"
#include "ui/InterfaceWorld.h"
#include "ui/dialogs/LoadingIndicator.h"

namespace lumora {
namespace {

struct FadesTest : InterfaceWorld {
    FadesTest() {
        BuildFadeOverlay();
        LoadingIndicator::Build();
        world.Step();
    }
    // The skin's progress is static and would otherwise reach into the next test.
    ~FadesTest() override { SkinLoadState::ResetSkin(); }
    // Gives up after 5 s of simulated time, so a result of 5 or more means that the state did not
    // come.
    double SecondsUntil(FadeState state) {
        double start = Time::Now();
        while (StateManager::fadeState != state && Time::Now() - start < 5) world.Step(0.01);
        return Time::Now() - start;
    }
    static float& Alpha() { return At("Fade").Get<CanvasGroup>()->alpha; }
};

TEST_F(FadesTest, AFadeGoesOnFromWhereTheLastOneStands) {
    FadeToBlack(1, 1);
    EXPECT_EQ(StateManager::fadeState, FadeState::Black);
    // Stands for a fade that got as far as 0.4. Of a one-second fade 0.4 s then remain, not the
    // whole second.
    Alpha() = 0.4f;
    FadeFromBlack(1);
    EXPECT_NEAR(SecondsUntil(FadeState::Visible), 0.45, 0.02);
    EXPECT_FALSE(pointers.AllAt({640, 360}).empty()) << "nobody can mean yet what has just appeared";
    world.Run(0.1);
    EXPECT_TRUE(pointers.AllAt({640, 360}).empty());
    EXPECT_FALSE(IsThere("Fade"));

    FadeToBlack(1);
    EXPECT_FALSE(pointers.AllAt({640, 360}).empty());
    world.Run(0.5);
    // The ten-second fade is replaced at once. Half of the darkness is there already, so the new
    // fade needs about 0.5 s.
    FadeFromBlack(10);
    FadeToBlack(1);
    EXPECT_NEAR(SecondsUntil(FadeState::Black), 0.5, 0.03);
    EXPECT_GE(SecondsUntil(FadeState::Visible), 5) << "the fade that was stopped says nothing";
}

TEST_F(FadesTest, AGuidesOwnBlackViewTakesTheOthersPlace) {
    FadeFromBlack(1);
    FadeToBlack(0, 0, "remote");
    world.Run(2);
    EXPECT_EQ(StateManager::fadeState, FadeState::Black);
    EXPECT_TRUE(IsThere("RemoteFade") && !IsThere("Fade"));
    FadeFromBlack(0, 0, "remote");
    EXPECT_EQ(StateManager::fadeState, FadeState::Visible);
    EXPECT_FALSE(IsThere("RemoteFade") || IsThere("Fade"));
}

TEST_F(FadesTest, TheViewerWaitsInTheVoidWhileANodeLoads) {
    std::string heard;
    EventManager::onMenuVoid.Add(*rig.rig, [&] { heard += "void "; });
    EventManager::onMenuClosed.Add(*rig.rig, [&] { heard += "closed "; });
    FadeFromBlack(0);
    // A pan of 90 makes the rig look along +x once the node is open.
    NodeState::currentRigPanTour = 90;
    NodeState::Begin("a", 0);
    RevealPanorama();
    EXPECT_EQ(rig.rig->Position(), ViewDistances::voidPosition);
    EXPECT_EQ(StateManager::fadeState, FadeState::Black);
    NodeState::Open();
    RevealPanorama();
    EXPECT_EQ(rig.rig->Position(), ViewDistances::tourPosition);
    EXPECT_NEAR(rig.rig->Forward().x, 1, 1e-4);
    EXPECT_EQ(heard, "void closed ");
}

TEST_F(FadesTest, TheRingComesLateAndNeverGoesBack) {
    PlainTour tour;
    // 30 of 60 tiles make 50%. The skin that begins afterwards adds work, yet the number stays at
    // 50 until the progress has passed it.
    NodeState::ExpectTiles(60);
    for (int i = 0; i < 30; i++) NodeState::TileCame();
    LoadingIndicator::Show();
    world.Run(0.4);
    EXPECT_FALSE(IsThere("Loading/Panel"));
    auto shown = [&] {
        world.Run(0.2);
        return TextAt("Loading/Panel/Percentage");
    };
    EXPECT_EQ(shown(), "50%");
    SkinLoadState::BeginLoading();
    EXPECT_EQ(shown(), "50%");
    SkinLoadState::skinParseRootsCreated = SkinLoadState::skinParseRootsTotal = 4;
    for (int i = 0; i < 30; i++) NodeState::TileCame();
    EXPECT_EQ(shown(), "60%");
    SkinLoadState::SetParsed(true);
    EXPECT_EQ(shown(), "100%");
    LoadingIndicator::Hide();
    EXPECT_FALSE(IsThere("Loading/Panel"));
}

} // namespace
} // namespace lumora
