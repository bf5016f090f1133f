/*
 * Checks that the shared train progress exists only while a session is hosted, grows by about 8 a
 * second and starts again at its limit.
 */
#include "editions/extras/TrainSynchronizer.h"
#include "session/SessionWorld.h"

namespace lumora {
namespace {

struct TrainSessionTest : SessionWorld {};

TEST_F(TrainSessionTest, TheHostMovesTheTrainOfAll) {
    Manager().StopHost();
    world.Run(0.1);
    TrainSynchronizer::Build(10);
    world.Run(1);
    EXPECT_FALSE(TrainSynchronizer::InSession());
    ASSERT_TRUE(Manager().StartHost(0));
    world.Run(1.5);
    ASSERT_TRUE(TrainSynchronizer::InSession());
    float before = TrainSynchronizer::InSession()->currentProgress;
    world.Run(10);
    EXPECT_NEAR(TrainSynchronizer::InSession()->currentProgress - before, 80, 10);
    // Progress is already past 50 here, so it must wrap; 1.5 seconds later it can be only about
    // 12.
    TrainSynchronizer::The().maxProgress = 50;
    world.Run(1.5);
    EXPECT_LT(TrainSynchronizer::InSession()->currentProgress, 20);
}

} // namespace
} // namespace lumora
