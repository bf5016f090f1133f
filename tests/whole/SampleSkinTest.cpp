#include "engine/base/Files.h"
#include "whole/Program.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(SampleSkin, IsWalkedByItsOwnControls) {
    Program program;
    program.OpenScreen();
    program.Start({"--set", "skipSplashInEditor", "--report", "report.jsonl",
                   (Folders::Assets() / "tours" / "the-keepers-guide").string()});
    auto reaches = [&](const char* node) { return program.WaitFor("node", {{"node", node}}); };
    constexpr glm::ivec3 gold{255, 203, 71};
    constexpr int toolbar = 672, back = 472, places = 520, chart = 568, on = 808;
    ASSERT_TRUE(reaches("node1")) << program.Said();

    ASSERT_TRUE(program.Click({on, toolbar}) && reaches("node2"));
    // The current node has a golden frame in the strip.
    ASSERT_TRUE(program.Click({places, toolbar}) && program.Shows({310, 507}, gold));
    ASSERT_TRUE(program.Click({636, 550}) && reaches("node4") && program.Shows({636, 507}, gold));
    // The current node has a golden dot on the chart.
    ASSERT_TRUE(program.Click({chart, toolbar}) && program.Shows({584, 355}, gold));
    ASSERT_TRUE(program.Click({731, 436}) && reaches("node6") && program.Shows({731, 436}, gold));
    ASSERT_TRUE(program.Click({back, toolbar}) && reaches("node5"));

    EXPECT_EQ(program.End(), 0);
    for (auto& event : program.Events()) EXPECT_NE(event["event"], "mistake") << event;
}

} // namespace lumora
