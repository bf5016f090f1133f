/*
 * Plays small Lottie animations in a worn skin and judges them by the pixels on the screen. Show
 * writes the JSON into the tour, puts on a skin that names it and waits until the picture is shown
 * or has failed. The tests then let time pass with Run and ask Comes for a colour, which waits for
 * the drawing without moving the animation on. Files that cannot be played must end as failed and
 * leave one message for the author. The last test checks just the rewriting of the JSON.
 */
#include "skin/types/SkinElementLottie.h"

#include "skin/SkinWorld.h"
#include "skin/types/LottieFile.h"

namespace lumora {
namespace {

using State = SkinPicture::State;

/// An animation of 100 by 40 that lasts a second. Its upper half is red first, and blue from the middle on.
std::string TwoColours() {
    auto layer = [](const char* colour, int from, int to) {
        return fmt::format(R"({{"ty":1,"sc":"{}","sw":100,"sh":20,"ip":{},"op":{},"st":0,"ks":{{}}}})", colour, from,
                           to);
    };
    // The change comes at frame 15 of 30 per second, so after 0.5 seconds. Blue lasts until 31,
    // one past the end, so that the final frame still has a layer to show.
    return R"({"v":"5.5.2","fr":30,"ip":0,"op":30,"w":100,"h":40,"layers":[)" + layer("#ff0000", 0, 15) + "," +
           layer("#0000ff", 15, 31) + "]}";
}

std::string WithShapes(std::string_view shapes) {
    return fmt::format(
        R"({{"v":"5.5.2","fr":30,"ip":0,"op":30,"w":100,"h":40,"layers":[{{"ty":4,"ip":0,"op":30,"st":0,)"
        R"("ks":{{"s":{{"a":0,"k":[1e5,1e5,100]}}}},"shapes":[{}]}}]}})",
        shapes);
}

struct SkinElementLottieTest : SkinWorld {
    void Show(const std::string& json, const std::string& more = {}) {
        // The skin gives only the name of the file, which is looked for in the images folder
        // beside the folder of the tour's pictures.
        Path folder = tour.Picture("", 0).parent_path() / "images";
        std::filesystem::create_directories(folder);
        WriteFile(folder / "a.json", json);
        Wear(Xml("moving", "lottie", "<lottiefile>a.json</lottiefile>" + more));
        // A failed assertion leaves only this helper; the test that called it goes on.
        ASSERT_TRUE(world.StepUntil([] { return Now() == State::Shown || Now() == State::Failed; }));
    }
    static State Now() { return Element("moving").elementComponent->GetPictureState(); }
    /// Waits for this colour without letting time pass: the current frame must come.
    bool Comes(glm::ivec3 colour) {
        for (int tries = 0; tries < 3000; tries++) {
            world.Step(0);
            Image seen = Display::Capture();
            // Rows count from the bottom, so 710 lies in the upper half of the animation, which
            // stands at the top of the screen. Row 690 is in its lower half, where only the
            // background shows.
            if (glm::ivec3(seen.Pixel(50, 710)[0], seen.Pixel(50, 710)[1], seen.Pixel(50, 710)[2]) == colour)
                return true;
            WaitForPosted(0.01);
        }
        return false;
    }
    static constexpr glm::ivec3 red{255, 0, 0}, blue{0, 0, 255};
};

TEST_F(SkinElementLottieTest, ItPlaysOnceAndStartsAgainWhenItIsShownAgain) {
    Show(TwoColours(),
         "<lottieloop>0</lottieloop><lottiespeed>-2</lottiespeed><lottiebackground>#00ff00</lottiebackground>");
    world.Run(3.2);
    EXPECT_TRUE(Comes(blue));
    EXPECT_TRUE(Shows(Display::Capture(), {50, 690}, {0, 255, 0}));
    Element("moving").SetVisible(false);
    Element("moving").SetVisible(true);
    // Showing it again starts from the first frame. The speed of -2 neither reverses nor doubles
    // the playing: it is red after 0.4 seconds and blue after 0.6, with the change at 0.5.
    world.Run(0.4);
    EXPECT_TRUE(Comes(red));
    world.Run(0.2);
    EXPECT_TRUE(Comes(blue));
}

TEST_F(SkinElementLottieTest, ItRunsForwardUnderThePointerAndBackWhenThatLeaves) {
    Show(TwoColours(), "<lottiehoveraction>playonceandback</lottiehoveraction>");
    // Without the pointer it stays on its first frame; playing by itself, it would be blue by now.
    world.Run(0.7);
    EXPECT_TRUE(Comes(red));
    world.input.MoveMouse({50, 700});
    world.Run(0.7);
    EXPECT_TRUE(Comes(blue));
    world.input.MoveMouse({500, 300});
    // Going back starts from where it was: 0.7 - 0.35 = 0.35, which is before the change at 0.5.
    world.Run(0.35);
    EXPECT_TRUE(Comes(red));

    world.input.MoveMouse({50, 700});
    world.Run(0.7);
    EXPECT_TRUE(Comes(blue));
    Element("moving").SetVisible(false); // by its click
    // The pointer leaves while the element is hidden. The element still has to notice this, and be
    // at its beginning when it is shown again.
    world.input.MoveMouse({500, 300});
    world.Run(0.1);
    Element("moving").SetVisible(true);
    EXPECT_TRUE(Comes(red));
}

TEST_F(SkinElementLottieTest, ABadFileLeavesItEmptyAndItsAuthorIsTold) {
    // An empty file, one that is cut off and one with an array at its top cannot be read as an
    // animation. The other three are well formed but ask for a huge rectangle, 50000 copies and
    // dashes of a thousandth.
    for (auto& json :
         {std::string(), TwoColours().substr(0, 90), std::string("[1]"),
          WithShapes(R"({"ty":"rc","s":{"a":0,"k":[1e9,5]}})"), WithShapes(R"({"ty":"rp","c":{"a":0,"k":50000}})"),
          WithShapes(R"({"ty":"st","d":[{"n":"d","v":{"a":0,"k":0.001}}]})")}) {
        mistakes.clear();
        Show(json);
        EXPECT_EQ(Now(), State::Failed) << json;
        EXPECT_EQ(mistakes.size(), 1u) << json;
        SkinGlobals::ResetSkin();
    }
}

TEST_F(SkinElementLottieTest, AFileThatKeepsTheRendererBusyIsGivenUpAndOthersPlayOn) {
    // Each number is harmless, but together they would take hours.
    std::string shapes = R"({"ty":"el","s":{"a":0,"k":[1e5,1e5]},"p":{"a":0,"k":[0,0]}})";
    // The fills are half transparent, so none covers those beneath it and each has to be blended.
    for (int i = 0; i < 5000; i++) shapes += R"(,{"ty":"fl","c":{"a":0,"k":[1,0,0,1]},"o":{"a":0,"k":50}})";
    LottieAnimation::patience = 1;
    Show(WithShapes(shapes));
    EXPECT_EQ(Now(), State::Failed);
    ASSERT_EQ(mistakes.size(), 1u);
    EXPECT_NE(mistakes[0].find("too long"), std::string::npos) << mistakes[0];
    // The renderer must be free again after giving up, or this animation would not appear.
    Show(TwoColours());
    EXPECT_TRUE(Comes(red));
}

TEST(LottieFile, CompositionsGetASizeAndPicturesNameNoFile) {
    EXPECT_EQ(PrepareLottie(
                  R"({"assets": [{"id":"a","layers":[]}, {"id":"b","u":"/etc/","p":"x.png"}, {"id":"c","p":"data:,"}],
                                "layers": [{"ty":0,"refId":"a","w":640,"h":360}]})"),
              R"({"assets":[{"id":"a","layers":[],"w":640,"h":360},{"id":"b"},{"id":"c","p":"data:,","e":1}],)"
              R"("layers":[{"ty":0,"refId":"a","w":640,"h":360}]})");
}

} // namespace
} // namespace lumora
