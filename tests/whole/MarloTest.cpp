#include "whole/Program.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(Marlo, FromThePageThatIsItsMenuIntoATourAndBack) {
    Program program;
    // Large enough for a phone in both orientations.
    program.OpenScreen(1280, 1280);
    program.Start({"--edition", "marlo", "--set", "skipSplashInEditor", "--report", "report.jsonl"});
    // A place on the first card, beside its words.
    constexpr glm::ivec2 card{600, 620};
    constexpr glm::ivec3 rise{31, 61, 70}, sun{255, 203, 71};
    ASSERT_TRUE(program.Act("mousemove 5 1200") && program.Shows(card, rise)) << program.Said();
    ASSERT_TRUE(program.Click({300, 400}));
    ASSERT_TRUE(program.WaitFor("tour", {{"title", "Lighthouse Point"}}) && program.WaitFor("node")) << program.Said();
    ASSERT_TRUE(program.Act("key Escape"));
    EXPECT_TRUE(program.Shows(card, sun)) << "the window has turned beneath the mouse, which is on the card again";
    EXPECT_EQ(program.End(), 0) << program.Said();
}

} // namespace lumora
