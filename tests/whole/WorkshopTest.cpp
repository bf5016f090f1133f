#include "whole/Program.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

TEST(WorkshopTest, ASelfTestThatFailsFailsTheRunAndSaysWhy) {
    Program player;
    ASSERT_EQ(player.Complete({"--edition", "workshop", "--offscreen"}), 0) << player.Said();

    // Where reports were, nothing can be written now.
    Path reports = player.folder / ".cache/lumora/workshop";
    ASSERT_TRUE(std::filesystem::remove_all(reports));
    WriteFile(reports, "");
    EXPECT_EQ(player.Complete({"--edition", "workshop", "--offscreen"}), 1);
    EXPECT_NE(player.Said().find("lumora: PdfReportChannelTest: Generate returns path"), std::string::npos)
        << player.Said();
}

} // namespace
} // namespace lumora
