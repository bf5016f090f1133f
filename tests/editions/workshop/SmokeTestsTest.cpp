/*
 * Runs the smoke tests for adding tours and for SVG pictures in a library world, and makes sure
 * that they find faults as well as pass. Run creates a smoke test, starts it and waits for its
 * end; Findings then describes the newest result. Each good run is set against one where a field,
 * a file or a picture has been spoiled on purpose. Settings that a smoke test changes must be back
 * afterwards, even if it is cut off halfway.
 */
#include "editions/workshop/AddTourSmokeTest.h"
#include "editions/workshop/SvgDisplaySmokeTest.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Svg.h"
#include "images/ImageView.h"
#include "library/LibraryWorld.h"
#include "support/TestDisplay.h"

namespace lumora {
namespace {

/// A base class, so that it is destroyed after the world.
struct SmokeTestsDisplay {
    // Static results are forgotten only after the world, and with it any running test, is gone.
    ~SmokeTestsDisplay() { SelfTest::Forget(); }
    TestDisplay display;
};

struct SmokeTestsTest : SmokeTestsDisplay, LibraryWorld {
    SmokeTestsTest() {
        Object::Create("AnimImageService").Add<AnimImageService>();
        LumoraConfig::Get().enableRuntimeTests = true;
    }
    template <class T> T& Run() {
        auto& test = Object::Create("Test").Add<T>();
        // Only a test that has these fields is changed. Fewer typed characters and frames shorten
        // its wait.
        if constexpr (requires { test.caretTypedChars; }) test.caretTypedChars = test.caretSettleFrames = 3;
        test.RunNow();
        EXPECT_TRUE(world.StepUntil(SelfTest::AllOver));
        return test;
    }
    static std::string Findings() {
        // Only the last result is described, so a test can be run again and asked again. Calling
        // this before any result exists is not allowed.
        auto& found = SelfTest::Results().back();
        return fmt::format("{} passed, {} skipped\n{}", found.passed, found.skipped, Join(found.failures, "\n"));
    }
};

TEST_F(SmokeTestsTest, AddingATourWorksAndNothingStaysChanged) {
    KeyValueStore::Get().SetText("EasyUrlPath", "http://127.0.0.1/keywords");
    OpenMenu();
    Run<AddTourSmokeTest>();
    EXPECT_EQ(Findings(), "13 passed, 0 skipped\n");
    EXPECT_EQ(KeyValueStore::Get().GetText("EasyUrlPath"), "http://127.0.0.1/keywords");
    EXPECT_EQ(EasyUrl::The().easyUrlPath, "http://127.0.0.1/keywords");
    // The field is back to the bare beginning of an address, without what the test typed.
    EXPECT_EQ(EasyUrl::The().tourInputField->Text(), "https://");

    EXPECT_EQ(MainMenu::currentInput, "AddTour");

    // A run that is cut off restores everything too. It closes the panel, because nobody had opened it.
    KeyValueStore::Get().Remove("EasyUrlPath");
    auto& test = Object::Create("Test").Add<AddTourSmokeTest>();
    test.runOnStart = true;
    // The key was removed above, so its return shows that the run is in the middle of its work
    // with its own value in place.
    ASSERT_TRUE(world.StepUntil([] { return KeyValueStore::Get().Has("EasyUrlPath"); }));
    test.RunNow();
    EXPECT_TRUE(world.Logged("[AddTourSmokeTest] Already running."));
    test.GetObject().Destroy();
    world.Step();
    // A key that did not exist before must be gone again, not left with an empty value.
    EXPECT_FALSE(KeyValueStore::Get().Has("EasyUrlPath"));
    EXPECT_EQ(MainMenu::currentInput, "");
}

TEST_F(SmokeTestsTest, ABrokenPanelIsFound) {
    OpenMenu();
    // The field cuts off everything after ten letters.
    EasyUrl::The().tourInputField->SetMaxLength(10);
    Run<AddTourSmokeTest>();
    EXPECT_HAS(Findings(), "Route B: URL latched");
    EXPECT_TRUE(world.Logged("FAIL</color> Route A setup") && world.Logged("FAIL</color> Route B") &&
                world.Logged("FAIL</color> Caret"));
    LumoraConfig::Get().enableRuntimeTests = false;
    Object::Create("Test").Add<AddTourSmokeTest>().RunNow();
    EXPECT_TRUE(world.Logged("refusing to run"));
}

TEST_F(SmokeTestsTest, SvgPicturesLookTheSameInEveryWay) {
    auto& test = Run<SvgDisplaySmokeTest>();
    EXPECT_EQ(Findings(), "7 passed, 0 skipped\n");
    test.svgUrl = (world.folder / "broken.svg").string();
    WriteFile(test.svgUrl, "<svg");
    // The same component is used a second time, now with a file whose SVG breaks off after its
    // first tag name.
    test.RunNow();
    EXPECT_TRUE(world.StepUntil(SelfTest::AllOver));
    EXPECT_HAS(Findings(), "custom: no sprite");
    EXPECT_TRUE(world.Logged("FAIL - custom"));
    EXPECT_TRUE(IsThere("SvgSmokeTestRig"));
    // The rig outlives the run and goes only when the test is switched off.
    test.GetObject().SetActive(false);
    EXPECT_FALSE(IsThere("SvgSmokeTestRig"));
}

TEST_F(SmokeTestsTest, OneSvgPictureThatLooksOtherwiseIsFound) {
    constexpr int cell = 32;
    ImageResult image{.texture =
                          Texture::Create(Svg::Draw("<svg viewBox='0 0 9 9'><rect width='9' height='9' fill='red'/>"
                                                    "</svg>",
                                                    cell, cell)),
                      .size = {9, 9}};
    SvgRig rig({0, 0, 0}, 1);
    rig.AddRow("red", image);
    world.Step();
    // The message is evaluated only if the check fails, and then the list has a first entry.
    EXPECT_TRUE(rig.FindOdd().empty()) << rig.FindOdd().front();
    for (auto* view : World::Get().All<ImageView>())
        if (view->GetObject().ScenePath().find("C_red") != std::string::npos) view->SetTint({0, 1, 0, 1});
    world.Step();
    EXPECT_EQ(rig.FindOdd(), std::vector<std::string>{"red, column C"});
}

} // namespace
} // namespace lumora
