#include "whole/Program.h"

#include <gtest/gtest.h>

#include <set>

namespace lumora {
namespace {

TEST(WorkshopTest, TheUsersFolderStaysAsItWasAndASelfTestThatFailsFailsTheRun) {
    Program player;
    ASSERT_EQ(player.Complete({"--edition", "workshop", "--offscreen"}), 0) << player.Said();

    // There must be no more files than after any other run.
    std::set<std::string> files;
    for (auto& entry : std::filesystem::recursive_directory_iterator(player.folder / "data/lumora"))
        if (entry.is_regular_file()) files.insert(entry.path().filename());
    EXPECT_EQ(files, (std::set<std::string>{".nomedia", "log.txt", "store.db"}));

    // A file replaces the folder for reports, so that nothing can be written there.
    Path reports = player.folder / ".cache/lumora/workshop/Reports";
    ASSERT_TRUE(std::filesystem::remove_all(reports));
    WriteFile(reports, "");
    EXPECT_EQ(player.Complete({"--edition", "workshop", "--offscreen"}), 1);
    EXPECT_NE(player.Said().find("lumora: PdfReportChannelTest: Generate returns path"), std::string::npos)
        << player.Said();
}

} // namespace
} // namespace lumora
