/*
 * Writes small editions into a temporary folder, loads them and checks what placing them does to
 * the scene. Each test first loads, then places, then lets the world run and looks the objects up
 * by name. The fixture registers the components before any loading, because loading is already
 * where names and values are checked.
 */
#include "foundation/edition/Placement.h"

#include "app/Placeables.h"
#include "engine/graphics/Camera.h"
#include "engine/scene/World.h"
#include "support/FreshDevice.h"
#include "support/TestPaths.h"
#include "ui/canvases/Orientation.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

struct PlacementTest : testing::Test, FreshDevice {
    PlacementTest() { AddPlaceables(); }
    // The assets folder is a setting of the whole process, so it has to point back before the
    // temporary folder is deleted.
    ~PlacementTest() override { Folders::SetAssets(TestPaths::assets); }
    // Writes the given objects as the edition "own" and loads it. The doubled braces stand for
    // single ones in the format string. The text begins on the file's first line, so line breaks
    // inside the objects decide the line numbers in error messages.
    bool Load(std::string_view objects) {
        WriteFile(assets / "editions/own/edition.json",
                  fmt::format(R"({{"Placement": {{"objects": [{}]}}}})", objects));
        Folders::SetAssets(assets.Get());
        return Customization::Get().Load("own");
    }
    TemporaryFolder assets;
};

TEST_F(PlacementTest, ComponentsStandWhereTheEditionSaysAndButtonsAreBound) {
    ASSERT_TRUE(
        Load(R"({"at": "Hall/Fan", "position": [0, 2, 5], "RotationAnimation": {"rotationAxis": "Y", "speed": 30}},
        {"at": "Hall", "EditionEvent": {"on": "buttonEventA", "toggle": ["Hall/Fan"]}},
        {"at": "Shadow", "MatchRotation": {"matchTransform": "Hall/Fan", "matchPosition": true}})"));
    // Hall exists beforehand and has to be used as it is; Fan and Shadow are made by the placing.
    Object& hall = Object::Create("Hall");
    Placement::PlaceAll();
    TestWorld::Run(1);
    Object* fan = hall.Child("Fan");
    ASSERT_TRUE(fan);
    // At a speed of 30 the fan turns 30 degrees in one second, and the sine of 30 degrees is 0.5.
    // The sign is dropped because the sense of the turn is not at issue.
    EXPECT_NEAR(std::abs(fan->Forward().x), 0.5f, 0.02f);
    EXPECT_EQ(World::Get().Find("Shadow")->Position(), glm::vec3(0, 2, 5));
    // Pressing the button has to reach the edition's event, which switches the fan off.
    Customization::Get().appController.HandlePrimaryButtonPress();
    EXPECT_FALSE(fan->Active());
}

TEST_F(PlacementTest, AnEditionAlsoPlacesWhatTheOneItIsBasedOnDoesAndCanChangeIt) {
    WriteFile(assets / "editions/base/edition.json", R"({"Placement": {"objects": [
        {"at": "Fan", "position": [0, 2, 5], "RotationAnimation": {"rotationAxis": "Y", "speed": 30}}, {"at": "Sign", "AlignCanvasHud": {}}]}})");
    // Called for its side effect of making the assets folder the temporary one. The edition it
    // writes is replaced just below.
    Load({});
    WriteFile(assets / "editions/own/edition.json", R"({"basedOn": "base", "Placement": {"objects": [
        {"at": "Fan", "RotationAnimation": {"speed": 90}}, {"at": "Lamp", "MatchRotation": {"matchTransform": "Fan", "matchPosition": true}}]}})");
    ASSERT_TRUE(Customization::Get().Load("own")) << LogText();
    Placement::PlaceAll();
    TestWorld::Run(1);
    EXPECT_TRUE(World::Get().Find("Sign"));
    // The speed of 90 replaces the base's 30 and gives a quarter turn in one second, with a sine
    // of 1. The position is not repeated, so Lamp, which copies it, shows that it was inherited.
    EXPECT_NEAR(World::Get().Find("Fan")->Forward().x, 1, 0.05f) << "as quickly as the later edition says";
    EXPECT_EQ(World::Get().Find("Lamp")->Position(), glm::vec3(0, 2, 5));
}

TEST_F(PlacementTest, ThingsStandAtTheirAnglesAndGoAlongWithTheHead) {
    ASSERT_TRUE(Load(R"({"at": "Sign", "PanTiltDistance": {"pan": 90, "distance": 4}},
        {"at": "Hud", "AlignCanvasHud": {}}, {"at": "Pivot", "FollowInterval": {"panFollowMode": "View"}})"));
    Object& head = Object::Create("Head");
    head.tag = "MainCamera";
    head.Add<Camera>();
    Placement::PlaceAll();
    // The head turns after the placing. Hud and Pivot have to follow, while Sign keeps its place:
    // a pan of 90 at a distance of 4 is (-4, 0, 0).
    head.SetRotation(Euler(0, 90, 0));
    TestWorld::Run(0.1);
    EXPECT_LT(glm::distance(World::Get().Find("Sign")->Position(), glm::vec3(-4, 0, 0)), 0.01f);
    EXPECT_LT(glm::distance(World::Get().Find("Hud")->Position(), glm::vec3(1, 0, 0)), 0.01f);
    EXPECT_NEAR(World::Get().Find("Pivot")->Forward().x, 1, 0.01f);
}

TEST_F(PlacementTest, AllEditionsAreSound) {
    for (auto& edition : std::filesystem::directory_iterator(Folders::Assets() / "editions"))
        EXPECT_TRUE(Customization::Get().Load(edition.path().filename().string())) << LogText();
}

TEST_F(PlacementTest, MistakesAreNamedWithTheirLinesBeforeAnythingIsBuilt) {
    EXPECT_TRUE(
        Load("{\"at\": \"A\",\n\"Teapot\": {}},\n{\"RotationAnimation\": {\n\"sped\": 1,\n\"speed\": \"high\"}}"));
    EXPECT_TRUE(Logged("edition.json:2: Placement.objects[0].Teapot is unknown"));
    EXPECT_TRUE(Logged("edition.json:4: Placement.objects[1].RotationAnimation.sped is unknown"));
    EXPECT_TRUE(Logged("edition.json:5: Placement.objects[1].RotationAnimation.speed takes a value like 1"));
}

} // namespace
} // namespace lumora
