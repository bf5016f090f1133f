#include "engine/graphics/Camera.h"
#include "engine/ui/Widgets.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/edition/InterfaceColours.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageParameterUpdate.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/LocalizedText.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/values/ViewAngles.h"
#include "support/TestPaths.h"

#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(ViewAngles, CountLikeATour) {
    TestWorld world;
    EXPECT_EQ(GetCameraPan(), 0) << "without a camera";
    Object& eye = Object::Create("Eye");
    eye.tag = "MainCamera";
    auto& camera = eye.Add<Camera>();
    camera.aspect = 16.0f / 9;
    for (auto [yaw, pan] : std::map<float, float>{{180, -180}, {181, 179}, {270, 90}, {90, -90}}) {
        eye.SetLocalRotation(Euler(-30, yaw, 10));
        EXPECT_NEAR(std::fmod(GetCameraPan() - pan, 360), 0, 0.01) << yaw;
        EXPECT_NEAR(GetCameraTilt(), 30, 0.01);
        EXPECT_NEAR(GetCameraRoll(), 10, 0.01);
    }
    EXPECT_NEAR(GetCameraFov(VerticalFov), 60, 0.01);
    EXPECT_NEAR(GetCameraFov(HorizontalFov), 91.49, 0.01);
    EXPECT_NEAR(GetCameraFov(DiagonalFov), 99.33, 0.01);
    EXPECT_NEAR(CalculateVerticalFOV(90, HorizontalFov, 16.0f / 9), 58.72, 0.01);
    EXPECT_NEAR(CalculateVerticalFOV(90, DiagonalFov, 16.0f / 9), 52.23, 0.01);
    EXPECT_EQ(CalculateVerticalFOV(200, VerticalFov), 170);
    EXPECT_NEAR(FromPercentageToAngle(50, 1), 45, 0.001);
}

TEST(InterfaceColours, PartsFollowTheirNames) {
    TestWorld world;
    ColorSettings& edition = Customization::Get().colorSettings;
    edition.uiHotspotIconColor = Colour(0, 1, 0, 1);
    edition.uiHotspotTextColor = Colour(1, 0, 0, 1);
    edition.uiHotspotTextColorHighlight = Colour(0, 0, 1, 1);
    Object& root = Object::Create("Hotspot");
    auto& icon = Rectangle::Create("UI-Icon", root).GetObject().Add<Plate>();
    auto& title = Rectangle::Create("UT-Title", icon.GetObject()).GetObject().Add<Label>();
    auto& other = Rectangle::Create("Other", root).GetObject().Add<Plate>();
    other.GetObject().SetActive(false);

    SetCustomColors(root, "Hotspot");
    EXPECT_EQ(icon.Tint(), Colour(0, 1, 0, 1));
    EXPECT_EQ(title.Tint(), Colour(0, 0, 1, 1));
    EXPECT_EQ(other.Tint(), Colour(1));
    SetCustomColors(root, "Hotspot", true);
    EXPECT_EQ(title.Tint(), Colour(1, 0, 0, 1));
    SetCustomColors(root, "Arrow");
    EXPECT_EQ(icon.Tint(), Colour(0, 1, 0, 0.5f));

    auto& answer = Rectangle::Create("Answer", root).GetObject().Add<Toggle>();
    auto& mark = Rectangle::Create("Mark", answer.GetObject()).GetObject().Add<Plate>();
    answer.SetMark(&mark.GetObject());
    SetCustomColors(root, "QuestionToggle");
    EXPECT_EQ(mark.Tint(), edition.questionToggleGraphic);
    Customization::Get().Reset();
}

TEST(LocalizedText, FollowsLanguageAndValues) {
    TestWorld world;
    WriteFile(world.folder / "assets/texts/en.json", R"({"language": "English", "terms": {"A/B": "At {[LOCALIP]}"}})");
    WriteFile(world.folder / "assets/texts/de.json", R"({"language": "Deutsch", "terms": {"A/B": "Bei {[LOCALIP]}"}})");
    Folders::SetAssets(world.folder / "assets");
    preferences.language.SetForThisRun("English");
    LanguageTools::Init();
    auto& label = Rectangle::Create("Text", Object::Create("Panel")).GetObject().Add<Label>();
    auto& text = label.GetObject().Add<LocalizedText>();
    text.SetTerm("A/B");
    EXPECT_EQ(label.Text(), "At 127.0.0.1");
    LanguageTools::SetLanguage("Deutsch");
    EXPECT_EQ(label.Text(), "Bei 127.0.0.1");
    label.GetObject().Add<LanguageParameterUpdate>().watchParams = {"LocalIP"};
    world.Step();
    LumoraConfig::localIP = "10.0.0.2";
    world.Step();
    EXPECT_EQ(label.Text(), "Bei 10.0.0.2");
    LumoraConfig::localIP = "127.0.0.1";
    Folders::SetAssets(TestPaths::assets);
    Preferences::Reset();
}

TEST(FontReplacer, TitlesOfHotspotsHaveTheirOwn) {
    TestWorld world;
    AppFonts& fonts = Customization::Get().appFonts;
    Object& root = Object::Create("Hotspot");
    auto& title = Rectangle::Create("UT-Title", root).GetObject().Add<Label>();
    auto& other = Rectangle::Create("Text", root).GetObject().Add<Label>();
    auto& icon = Rectangle::Create("Icon", root).GetObject().Add<Label>();
    icon.SetStyle({.font = "Phosphor"});
    fonts.fontAsset = "Noto Sans";
    fonts.hotspotFontAsset = "Noto Serif";
    FontReplacer::ChangeFont(root, true);
    EXPECT_EQ(title.Style().font, TextStyle().font) << "switched off";
    fonts.replaceFonts = true;
    FontReplacer::ChangeFont(root, true);
    EXPECT_EQ(title.Style().font, "Noto Serif");
    EXPECT_EQ(other.Style().font, "Noto Sans");
    EXPECT_EQ(icon.Style().font, "Phosphor");
    Customization::Get().Reset();
}

} // namespace lumora
