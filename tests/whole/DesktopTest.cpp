/*
 * Tests how the player behaves on a real desktop: scaling, keyboard layouts, window states and a
 * screen that appears late. WriteTour makes a place that is green but for a small red dot, so
 * single pixels tell whether the window covers a spot and whether the magnifier enlarges the dot.
 * The tests send keys through the desktop and wait for these colours. Window states must also
 * survive from one run to the next.
 */
#include "engine/graphics/Image.h"
#include "whole/Program.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <chrono>

namespace lumora {
namespace {

constexpr glm::ivec3 red{255, 0, 0}, green{0, 255, 0};

/// A green place with a red dot straight ahead.
void WriteTour(const Path& folder) {
    constexpr int size = 256;
    constexpr float radius = 2;
    // The round with false writes around.png, plain green, and the one with true writes ahead.png
    // with the dot.
    for (bool ahead : {false, true}) {
        Image face(size, size);
        for (int y = 0; y < size; y++)
            for (int x = 0; x < size; x++) {
                // The comparison is strict, so the dot has nine pixels: (1, 1) from the middle is
                // 1.41 away and belongs to it, (2, 0) is exactly 2 away and doesn't.
                bool inDot = ahead && glm::distance(glm::vec2(x, y), glm::vec2(size / 2)) < radius;
                glm::u8vec4 colour(inDot ? red : green, 255);
                std::copy_n(&colour[0], 4, face.Pixel(x, y));
            }
        WriteFile(folder / (ahead ? "ahead.png" : "around.png"), EncodePng(face));
    }
    std::string tiles = "tile0url='ahead.png'";
    for (int face = 1; face < 6; face++) tiles += fmt::format(" tile{}url='around.png'", face);
    WriteFile(folder / "pano.xml",
              fmt::format("<tour><panorama id='a'><input tilesize='{}' {}/></panorama></tour>", size, tiles));
}

TEST(Desktop, AScaledWaylandDesktopGetsEveryPixelAndTheKeysOfItsUser) {
    // On the French layout the equals sign has a key of its own, while on the German one it is
    // Shift and 0. The player has to go by the sign, not by the place of the key.
    struct {
        std::string keyboard, nearer, farther;
    } users[] = {{"fr", "equal", "minus"}, {"de", "equal", "minus"}};
    for (auto& [keyboard, nearer, farther] : users) {
        SCOPED_TRACE(keyboard);
        Program program;
        program.OpenDesktop(2, keyboard);
        WriteTour(program.folder / "t");
        ASSERT_EQ(program.Complete({"t", "--visit", "a", "--pictures", "p"}), 0) << program.Said();
        // At a scale of 2, a player that ignored it would deliver 640x360.
        EXPECT_EQ(ReadImageSize(ReadFile(program.folder / "p/a.png").value()), glm::ivec2(1280, 720));

        program.Start({"t", "--report", "report.jsonl", "--set", "skipSplashInEditor"});
        ASSERT_TRUE(program.WaitFor("node", {{"node", "a"}})) << program.Said();
        // The magnifier stands to the right of the mouse. This point is near its rim.
        constexpr glm::ivec2 rim{640, 260};
        ASSERT_TRUE(program.Act("mousemove 586 360") && program.Shows(rim, green));
        // The key is held down until the enlarged dot has grown as far as the rim. The dot itself
        // is at (640, 360), 100 pixels below, so red here can't come from the plain view.
        ASSERT_TRUE(program.Act("key m keydown " + nearer) && program.Shows(rim, red)) << program.Said();
        ASSERT_TRUE(program.Act("keyup " + nearer + " keydown " + farther) && program.Shows(rim, green));

        // The program has to end by itself within 20 seconds of losing its desktop. Its exit code
        // may be a failure, just not -1.
        auto closed = std::chrono::steady_clock::now();
        program.CloseDesktop();
        EXPECT_NE(program.Wait(), -1) << program.Said();
        EXPECT_LT(std::chrono::steady_clock::now() - closed, std::chrono::seconds(20));
    }
}

TEST(Desktop, AMaximisedWindowStaysSoAfterFullScreenAndInTheNextRun) {
    Program program;
    program.OpenDesktop(1, "us", "desktop");
    WriteTour(program.folder / "t");
    auto start = [&program] { program.Start({"t", "--set", "skipSplashInEditor"}); };
    // Only full screen covers the desktop's bar, and only a maximised window reaches both sides below it.
    auto isFull = [&program] { return program.Shows({640, 5}, green); };
    auto isMaximised = [&program] {
        auto shows = [&program](int x, int y) { return program.Pixel(x, y) == green; };
        return program.WaitUntil([&] { return !shows(640, 5) && shows(3, 700) && shows(1276, 700); });
    };
    start();
    // The tour must be visible before the shortcut is sent, or there may be no window yet to
    // receive it.
    ASSERT_TRUE(program.Shows({300, 400}, green) && program.Act("mousemove 300 400 key super+shift+m"));
    ASSERT_TRUE(isMaximised()) << program.Said();
    ASSERT_TRUE(program.Act("key F11") && isFull());
    ASSERT_TRUE(program.Act("key F11") && isMaximised());
    // Made smaller again, and then filled by the desktop's own key.
    ASSERT_TRUE(program.Act("key super+shift+m sleep 0.5 key super+shift+f") && isFull());
    // The bar has to reappear first, as the check below looks just once and would otherwise judge
    // the window while it is still changing.
    ASSERT_TRUE(program.Act("key F11 sleep 0.5") && program.WaitUntil([&] { return program.Pixel(640, 5) != green; }));
    EXPECT_FALSE(program.Pixel(3, 700) == green && program.Pixel(1276, 700) == green) << "it was not maximised";
    // Leaves the window maximised for the next run, which starts without pressing the shortcut.
    ASSERT_TRUE(program.Act("key super+shift+m") && isMaximised());
    ASSERT_EQ(program.End(), 0) << program.Said();

    start();
    ASSERT_TRUE(isMaximised()) << program.Said();
    ASSERT_TRUE(program.Act("key F11") && isFull());
    ASSERT_TRUE(program.Act("key F11") && isMaximised());
    // Ends in full screen with the maximised state beneath it. The third run must restore both: it
    // opens full, and F11 leads back to maximised.
    ASSERT_TRUE(program.Act("key F11") && isFull());
    ASSERT_EQ(program.End(), 0) << program.Said();

    start();
    ASSERT_TRUE(isFull()) << program.Said();
    EXPECT_TRUE(program.Act("key F11") && isMaximised());
}

TEST(Desktop, AScreenThatIsSwitchedOnLateShowsItsTour) {
    constexpr glm::ivec2 size{640, 360};
    Program program;
    WriteTour(program.folder / "t");
    // The screen gets this name once it is on.
    std::string display = ":" + std::to_string(getpid());
    // Display ":5" has the socket X5, so the colon is cut off.
    auto socketOf = [](const std::string& name) { return Path("/tmp/.X11-unix") / ("X" + name.substr(1)); };
    program.environment = {"DISPLAY=" + display};
    program.Start({"t", "--set", "skipSplashInEditor"});
    // The screen may only come after this message, or the player wouldn't have started without
    // one.
    ASSERT_TRUE(program.WaitUntil([&] { return program.Said().find("The display is off") != std::string::npos; }));
    TestScreen screen(size.x, size.y);
    // The screen chooses its own name, which the waiting player can't know. The link makes it
    // reachable under the name the player was given.
    std::filesystem::create_symlink(socketOf(screen.Name()), socketOf(display));
    // A quarter of the width is well away from the red dot in the middle.
    EXPECT_TRUE(program.WaitUntil([&] { return screen.Pixel(size.x / 4, size.y / 2) == green; })) << program.Said();
    // An open connection doesn't need the path any more. The check above doesn't abort the test,
    // so the link is removed even if it fails.
    std::filesystem::remove(socketOf(display));
    EXPECT_EQ(program.End(), 0) << program.Said();
}

} // namespace
} // namespace lumora
