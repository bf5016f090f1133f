#include "engine/base/Files.h"
#include "engine/base/Texts.h"
#include "whole/Program.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace lumora {

/// The number of browser processes whose profile is in this folder.
static int BrowserProcessesIn(const Path& folder) {
    int count = 0;
    for (auto& process : std::filesystem::directory_iterator("/proc")) {
        if (!ReadInteger(process.path().filename().string())) continue;
        std::string words = ReadFile(process.path() / "cmdline").value_or("");
        count += words.find("--user-data-dir=" + folder.string()) != words.npos;
    }
    return count;
}

TEST(WebPages, TheVisitorsBookIsSignedAndItsBrowserEndsWithAPlayerThatIsKilled) {
    Program program;
    program.OpenScreen();
    program.Start({"--set", "skipSplashInEditor", "--report", "report.jsonl",
                   (Folders::Assets() / "tours" / "the-keepers-guide").string()});
    constexpr glm::ivec3 gold{255, 203, 71}, ink{16, 39, 46};
    ASSERT_TRUE(program.WaitFor("node", {{"node", "node1"}})) << program.Said();
    EXPECT_EQ(BrowserProcessesIn(program.folder.Get()), 0) << "no page has been seen yet";

    // The page's button is there, and is golden under the pointer.
    ASSERT_TRUE(program.Click({48, 672}) && program.Shows({340, 392}, ink) &&
                program.Shows({200, 392}, {255, 255, 255}));
    ASSERT_TRUE(program.Click({150, 406}) && program.Act("mousemove 340 406") && program.Shows({340, 392}, gold));
    ASSERT_TRUE(program.Act("type Ada") && program.Act("click 1"));
    // The skin shows a greeting as soon as its variable has a name.
    EXPECT_TRUE(program.Shows({640, 28}, gold));

    EXPECT_GT(BrowserProcessesIn(program.folder.Get()), 0);
    program.Kill();
    auto limit = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (BrowserProcessesIn(program.folder.Get()) > 0 && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    EXPECT_EQ(BrowserProcessesIn(program.folder.Get()), 0);
}

} // namespace lumora
