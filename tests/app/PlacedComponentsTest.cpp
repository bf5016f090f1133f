#include "app/Placeables.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Drawable.h"
#include "foundation/edition/Placement.h"
#include "library/settings/SettingsMenu.h"
#include "state/tour/Navigator.h"
#include "support/ScriptedPage.h"
#include "ui/InterfaceWorld.h"
#include "ui/canvases/DynamicCanvasScaler.h"
#include "ui/canvases/PanelCanvas.h"
#include "xr/devices/ControllerButtons.h"

namespace lumora {
namespace {

/// The edition in tests/data/editions/everything places components with nothing but its file. What can't be shown at
/// work here is of no use to anybody who writes an edition.
struct PlacedComponentsTest : InterfaceWorld, Navigator {
    PlacedComponentsTest() {
        PlugIn();
        AddPlaceables();
        Folders::SetAssets(LUMORA_TEST_DATA);
        EXPECT_TRUE(Customization::Get().Load("everything"));
        Folders::SetAssets(LUMORA_ASSETS);
        PanelCanvas::Create("Board", Look::ScreenOrder::Menu);
        Placement::PlaceAll();
        world.Run(0.5);
    }
    void OpenPanorama(std::string_view node, std::string_view, bool) override { opened = node; }

    ScriptedPage::All pages;
    std::string opened;
};

TEST_F(PlacedComponentsTest, WordsAndButtonsWork) {
    Click(At("Board/Words"));
    ASSERT_EQ(pages.Open().size(), 1u);
    EXPECT_EQ(pages.Open().front()->address, "https://example.org/");
    world.Run(2);
    Work(*At("Page").FindBelow("Close"));
    EXPECT_EQ(pages.Open().size(), 0u);

    EXPECT_EQ(TextAt("Board/Ask/Button"), "Ask us");
    Point(At("Board/Ask/Button"));
    world.Run(0.5);
    EXPECT_EQ(TextAt("Board/Hint"), "We are at the desk");
    EXPECT_EQ(At("Board/Hint").Get<CanvasGroup>()->alpha, 1);
    EXPECT_GT(At("Board/Item").Get<Rectangle>()->Size().y, 60);
}

TEST_F(PlacedComponentsTest, PartsOfAPanelFollowPreferencesAndClicks) {
    preferences.userName.Set("Ann");
    EXPECT_EQ(TextAt("Board/Visitor"), "Hello Ann");
    Point(At("Board/Visitor"));
    world.Step();
    EXPECT_EQ(At("Board/Visitor").Get<Label>()->Tint(), Colour(1, 0, 0, 1));

    EXPECT_FALSE(IsThere("Board/Tilted") || IsThere("Board/InMenu") || IsThere("Board/Old") || IsThere("Board/Room"));
    preferences.useTilt.Set(true);
    EXPECT_TRUE(IsThere("Board/Tilted"));
    Work("Board/Door/Button");
    EXPECT_TRUE(IsThere("Board/Old") && IsThere("Board/Room"));
    Work("Board/Door/Button");
    EXPECT_TRUE(IsThere("Board/Old") && !IsThere("Board/Room"));

    float before = At("Board/Glow").Get<CanvasGroup>()->alpha;
    world.Run(0.5);
    EXPECT_GT(std::abs(At("Board/Glow").Get<CanvasGroup>()->alpha - before), 0.2f);
}

TEST_F(PlacedComponentsTest, APanelIsDraggedByItsTitle) {
    glm::vec2 from = pointers.MiddleOf(At("Board/Panel/Top")).value();
    auto place = [] { return At("Board/Panel").Get<Rectangle>()->Position(); };
    glm::vec2 before = place();
    world.input.MoveMouse(from);
    world.Step();
    world.input.Press();
    world.Step();
    world.input.MoveMouse(from + glm::vec2(60, 0));
    world.Run(0.1);
    world.input.Release();
    world.Step();
    EXPECT_GT(place().x, before.x + 20);
    EXPECT_EQ(place().y, before.y);
}

TEST_F(PlacedComponentsTest, UsersChooseTheSizeInTheSettings) {
    SettingsMenu::ShowMenu();
    world.Run(0.3);
    Work("SettingsMenu/Sheet/Panel/Sections/Tours");
    float before = DynamicCanvasScaler::All().at(0)->Resolution();
    Work("SettingsMenu/Sheet/Panel/Tours/Size/Control/Smaller");
    EXPECT_GT(DynamicCanvasScaler::All().at(0)->Resolution(), before);
}

TEST_F(PlacedComponentsTest, ThingsInTheSceneStandAndTurnAsTheySay) {
    auto ahead = [](std::string_view name) { return At(name).Forward(); };
    auto same = [](glm::vec3 a, glm::vec3 b) { return glm::distance(a, b) < 0.06f; };
    glm::vec3 before = ahead("Fan");
    world.Run(1);
    EXPECT_NEAR(glm::dot(before, ahead("Fan")), 0, 0.06f);
    for (auto* name : {"Twin", "Vane", "Follower"}) EXPECT_TRUE(same(ahead(name), ahead("Fan"))) << name;
    for (auto* name : {"Twin", "Follower"}) EXPECT_TRUE(same(At(name).Position(), {0, 2, 5})) << name;
    glm::vec3 toViewer = Camera::Main()->GetObject().Position() - At("Notice").Position();
    EXPECT_TRUE(same(ahead("Notice"), glm::normalize(toViewer * glm::vec3(1, 0, 1))));
    EXPECT_TRUE(same(ahead("Rug"), {0, -1, 0}));
    EXPECT_TRUE(same(At("Sign").Position(), {-4, 0, 0}));
    EXPECT_TRUE(At("Laser").Get<LineRenderer>());
    EXPECT_NEAR(glm::dot(ahead("Wall/Left"), ahead("Wall/Right")), 0.5f, 0.02f);
}

TEST_F(PlacedComponentsTest, ThingsInTheSceneAreClicked) {
    Work(*At("Exit").FindBelow("Button"));
    EXPECT_EQ(opened, "garden");
    for (bool on : {true, false}) {
        ClickAt(Camera::Main()->WorldToScreen(At("Bell").Position()));
        world.Run(0.5);
        EXPECT_EQ(IsThere("Light"), on);
    }
}

TEST_F(PlacedComponentsTest, WhatIsHiddenAtFirstIsShownByAnEvent) {
    auto opacity = [] {
        float most = 0;
        for (auto* part : At("Pig").GetAllBelow<MeshRenderer>())
            if (part->material) most = std::max(most, part->material->GetVector("_Colour").a);
        return most;
    };
    EXPECT_EQ(opacity(), 0);
    EXPECT_FALSE(IsThere("Help"));
    ControllerButtons::onTripleClick();
    world.Run(1);
    EXPECT_EQ(opacity(), 1);
    EXPECT_TRUE(IsThere("Help"));
}

} // namespace
} // namespace lumora
