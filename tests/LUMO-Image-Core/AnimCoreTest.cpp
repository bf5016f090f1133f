/*
 * Checks which frame an animation shows at a given time, and which entries a size budget drops.
 */
#include "LUMO-Image-Core/AnimFrameScheduler.h"
#include "LUMO-Image-Core/AnimLruBudget.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(AnimFrameSchedulerTest, WaitsForTheDecoderSkipsLongGapsAndEndsOnTheLastFrame) {
    AnimTimeline timeline{.ends = {100, 200}, .loopCount = 2};
    AnimFrameScheduler cursor;
    auto at = [&](double milliseconds) { return cursor.Advance(timeline, milliseconds, true); };
    EXPECT_EQ(at(0), 0);
    // This gap of 600 ms does not move the animation on, but the 400 ms after it do.
    EXPECT_EQ(at(600), 0) << "the program stood still";
    EXPECT_EQ(at(1000), 1) << "the third frame is not there yet";
    timeline.Append(100);
    timeline.complete = true;
    EXPECT_EQ(at(1050), 2);
    EXPECT_EQ(at(1110), 0);
    EXPECT_FALSE(cursor.Finished());
    // The second of two loops is over, so the last frame stays.
    EXPECT_EQ(at(1450), 2);
    EXPECT_TRUE(cursor.Finished());
}

TEST(AnimLruBudgetTest, TheOldestGoFirstAndTheNewestNever) {
    AnimLruBudget<int> budget(100);
    // Admitting a again makes b the oldest, and 120 is over the budget of 100.
    budget.Admit("a", 1, 40), budget.Admit("b", 2, 40), budget.Admit("a", 1, 40), budget.Admit("c", 3, 40);
    EXPECT_FALSE(budget.Take("b"));
    EXPECT_EQ(budget.Take("a"), 1);
    budget.Admit("d", 4, 150);
    EXPECT_FALSE(budget.Take("c"));
    EXPECT_EQ(budget.Take("d"), 4);
}

} // namespace lumora
