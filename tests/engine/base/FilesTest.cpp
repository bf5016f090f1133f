/*
 * Writes small files into temporary folders and reads them back, checking that a write replaces a
 * file whole or leaves it as it was. FullDisk makes a write fail, and the Failure filled in by the
 * call is then examined for its kind and detail.
 */
#include "engine/base/FileWriter.h"

#include "support/FullDisk.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace lumora {

namespace {

long CountFiles(const Path& folder) {
    std::filesystem::directory_iterator entries(folder);
    return std::distance(begin(entries), end(entries));
}

} // namespace

TEST(Files, ReplacesAsAWhole) {
    TemporaryFolder folder;
    Path file = folder / "new folder/settings.json";
    Failure error;
    ASSERT_TRUE(WriteFile(file, "old", &error)) << error.ForLog();
    {
        // The 5000 bytes below exceed the 1000 given here, so this write must fail and "old" must
        // survive it.
        FullDisk full(1000);
        EXPECT_FALSE(WriteFile(file, std::string(5000, 'x'), &error));
    }
    EXPECT_EQ(error.kind, Failure::Kind::NotSaved);
    EXPECT_NE(error.detail.find("settings.json"), std::string::npos) << error.detail;
    EXPECT_EQ(ReadFile(file), "old");
    ASSERT_TRUE(WriteFile(file, std::string("n\0ew", 4)));
    EXPECT_EQ(ReadFile(file), std::string("n\0ew", 4));
    FileWriter unfinished(file);
    EXPECT_TRUE(unfinished.Write("x") && unfinished.Sync());
    // The writer has written and synced but not finished, and still only settings.json is to be
    // seen in the folder.
    EXPECT_EQ(CountFiles(file.parent_path()), 1) << "a run that is killed now would leave more";
}

TEST(Files, KeepsLinksAndAccess) {
    TemporaryFolder folder;
    ASSERT_TRUE(WriteFile(folder / "secret", "a", nullptr, FileAccess::OwnerOnly));
    std::filesystem::create_symlink("secret", folder / "link");
    // This write names no access, yet the file behind the link must stay readable by its owner
    // alone.
    ASSERT_TRUE(WriteFile(folder / "link", "b"));
    EXPECT_TRUE(std::filesystem::is_symlink(folder / "link"));
    EXPECT_EQ(ReadFile(folder / "secret"), "b");
    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(folder / "secret").permissions(), perms::owner_read | perms::owner_write);
}

TEST(Files, SaysWhyAFileCantBeRead) {
    TemporaryFolder folder;
    Failure error;
    EXPECT_FALSE(ReadFile(folder / "missing.xml", &error));
    EXPECT_TRUE(error.IsMissing());
    EXPECT_EQ(error.detail, (folder / "missing.xml").string());
    EXPECT_FALSE(ReadFile(folder.Get(), &error));
    EXPECT_EQ(error.kind, Failure::Kind::Unknown);
    // Files in /proc report a size of 0, so a reader that relied on the size would return nothing.
    EXPECT_GT(ReadFile("/proc/self/status").value_or("").size(), 100u); // a file without a size
}

} // namespace lumora
