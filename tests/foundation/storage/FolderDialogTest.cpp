/*
 * Checks that the folder dialog starts a desktop program found through PATH and hands the line it
 * prints to the callback. A shell script named zenity takes the program's place, and the answer
 * arrives later, while the world is stepped.
 */
#include "foundation/storage/FolderDialog.h"

#include "support/TestWorld.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace lumora {

TEST(FolderDialog, TellsWhatTheDesktopsWindowSays) {
    TestWorld world;
    std::string path = std::getenv("PATH");
    // With just the empty test folder in PATH no dialog program can be found, so Open must return
    // false.
    setenv("PATH", world.folder.Get().c_str(), 1);
    std::string chosen;
    auto open = [&] { return FolderDialog::Open("Tours", "/start/", [&](auto& folder) { chosen = folder; }); };
    EXPECT_FALSE(open());

    Path program = world.folder / "zenity";
    WriteFile(program, "#!/bin/sh\necho \"/my tours\"\n");
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    EXPECT_TRUE(open());
    EXPECT_TRUE(world.StepUntil([&] { return chosen == "/my tours"; }));

    // Needs the full path of sleep, since PATH still names the test folder alone.
    WriteFile(program, "#!/bin/sh\nexec /bin/sleep 100\n"); // the program ends while the window is open
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    EXPECT_TRUE(open());
    setenv("PATH", path.c_str(), 1);
}

} // namespace lumora
