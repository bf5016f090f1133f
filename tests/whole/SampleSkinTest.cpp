#include "engine/base/Files.h"
#include "whole/Program.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace lumora {

TEST(SampleSkin, IsWalkedByItsOwnControls) {
    Program program;
    program.OpenScreen();
    program.Start({"--set", "skipSplashInEditor", "--report", "report.jsonl",
                   (Folders::Assets() / "tours" / "the-keepers-guide").string()});
    auto shows = [&](int x, int y, glm::ivec3 colour) {
        return program.WaitUntil([&] { return glm::distance(glm::vec3(program.Pixel(x, y)), glm::vec3(colour)) < 20; });
    };
    auto click = [&](int x, int y) { return program.Act(fmt::format("mousemove {} {} sleep 0.3 click 1", x, y)); };
    auto reaches = [&](const char* node) { return program.WaitFor("node", {{"node", node}}); };
    constexpr glm::ivec3 gold{255, 203, 71};
    constexpr int toolbar = 672, back = 472, places = 520, chart = 568, on = 808;
    ASSERT_TRUE(reaches("node1")) << program.Said();

    ASSERT_TRUE(click(on, toolbar) && reaches("node2"));
    // In the strip, the place that is shown has a golden frame.
    ASSERT_TRUE(click(places, toolbar) && shows(310, 507, gold));
    ASSERT_TRUE(click(636, 550) && reaches("node4") && shows(636, 507, gold));
    // On the chart it has a golden dot.
    ASSERT_TRUE(click(chart, toolbar) && shows(584, 355, gold));
    ASSERT_TRUE(click(731, 436) && reaches("node6") && shows(731, 436, gold));
    ASSERT_TRUE(click(back, toolbar) && reaches("node5"));

    EXPECT_EQ(program.End(), 0);
    for (auto& event : program.Events()) EXPECT_NE(event["event"], "mistake") << event;
}

} // namespace lumora
