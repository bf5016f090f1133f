/*
 * Checks the sums and the log lines of the timer with a clock that is moved by hand. The macro has
 * to be defined before the header is included.
 */
#define LUMO_DIAG
#include "engine/base/DiagTimer.h"

#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(DiagTimer, AddsUpAndReportsTheLongestFirst) {
    TestWorld world;
    auto measure = [&](const char* subKey, double seconds) {
        DIAG(Start("iet.path"));
        world.clock->Advance(seconds);
        DIAG(StopSample("iet.path", "component", subKey));
    };
    measure("text", 0.0101);
    measure("picture", 0.0251);
    measure("text", 0.0101);
    DIAG(Count("txt.count", 2));
    // 10.1, 25.1 and 10.1 ms are 45.3 together, and fractions are dropped. The two samples of
    // "text" make 20 ms.
    EXPECT_EQ(DiagTimer::Ms("iet.path"), 45);
    EXPECT_EQ(DiagTimer::SampleReport("component"), "picture=25ms(1) text=20ms(2)");
    DIAG(ResetGroups({"iet."}));
    // Only names that begin with "iet." were reset, so the count of 2 remains.
    EXPECT_EQ(DiagTimer::Ms("iet.path") + DiagTimer::GetCount("txt.count"), 2);
    EXPECT_EQ(DiagTimer::SampleReport("nothing"), "");
}

TEST(DiagTimer, TellsTheFramesOfALoadAndSomeAfterIt) {
    TestWorld world;
    DIAG(SampleLoadFrame(1));
    DIAG(BeginLoadProfile());
    DIAG(SampleLoadFrame(30, 5));
    DIAG(Mark("tiles"));
    DIAG(SampleLoadFrame(14, 8, 2));
    DIAG(EndLoadProfile());
    for (int i = 0; i < 40; i++) DIAG(SampleLoadFrame(10, 8));
    // Two frames of the load and 32 after it make 34. Above 13.9 ms are 30 and 14, above twice
    // that only 30.
    EXPECT_TRUE(world.Logged("count=34 budgetMs=13.9 over1x=2 over2x=1 frames=[30.0,14.0,10.0,"));
    // The second argument is a running total, so 5 and then 8 give 3.
    EXPECT_TRUE(world.Logged("LoadFrameDecode: [0,3,0,") && world.Logged("LoadMark: tiles frame=1 t=0"));

    // The next load begins soon after this one, and the one after that breaks it off.
    DIAG(BeginLoadProfile());
    DIAG(SampleLoadFrame(7));
    DIAG(EndLoadProfile());
    DIAG(BeginLoadProfile());
    EXPECT_TRUE(world.Logged("count=1 budgetMs=13.9 over1x=0 over2x=0 frames=[7.0]"));
    DIAG(SampleLoadFrame(8));
    DIAG(BeginLoadProfile());
    EXPECT_FALSE(world.Logged("frames=[8.0]"));
}

} // namespace lumora
