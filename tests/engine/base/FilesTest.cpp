#include "engine/base/Files.h"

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
    std::string error;
    ASSERT_TRUE(WriteFile(file, "old", &error)) << error;
    {
        FullDisk full(1000);
        EXPECT_FALSE(WriteFile(file, std::string(5000, 'x'), &error));
    }
    EXPECT_NE(error.find("settings.json"), std::string::npos) << error;
    EXPECT_EQ(ReadFile(file), "old");
    ASSERT_TRUE(WriteFile(file, std::string("n\0ew", 4)));
    EXPECT_EQ(ReadFile(file), std::string("n\0ew", 4));
    EXPECT_EQ(CountFiles(file.parent_path()), 1);
}

TEST(Files, KeepsLinksAndAccess) {
    TemporaryFolder folder;
    ASSERT_TRUE(WriteFile(folder / "secret", "a", nullptr, FileAccess::OwnerOnly));
    std::filesystem::create_symlink("secret", folder / "link");
    ASSERT_TRUE(WriteFile(folder / "link", "b"));
    EXPECT_TRUE(std::filesystem::is_symlink(folder / "link"));
    EXPECT_EQ(ReadFile(folder / "secret"), "b");
    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(folder / "secret").permissions(), perms::owner_read | perms::owner_write);
}

TEST(Files, SaysWhyAFileCantBeRead) {
    TemporaryFolder folder;
    std::string error;
    EXPECT_FALSE(ReadFile(folder / "missing.xml", &error));
    EXPECT_NE(error.find("missing.xml\" could not be read: No such file"), std::string::npos) << error;
    EXPECT_FALSE(ReadFile(folder.Get(), &error));
    EXPECT_NE(error.find("directory"), std::string::npos) << error;
    EXPECT_GT(ReadFile("/proc/self/status").value_or("").size(), 100u); // a file without a size
}

} // namespace lumora
