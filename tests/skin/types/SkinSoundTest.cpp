#include "skin/SkinWorld.h"
#include "support/Ears.h"

namespace lumora {
namespace {

struct SkinSounds : SkinWorld {
    /// A tone of one second, in a file with the name that an exported skin uses.
    static std::string Sound(int pitch, int loop) {
        Path media = Path(TourState::loadingXmlPath.substr(std::string("file://").size())) / "media";
        std::filesystem::create_directories(media);
        WriteFile(media / fmt::format("skin_snd_tone{}.wav", pitch), Tones({pitch}, 1));
        return fmt::format("<sound><id>tone{}</id><filename>C:/own/a.wav</filename><loop>{}</loop></sound>", pitch,
                           loop);
    }
    Ears ears{world};
};

TEST_F(SkinSounds, PlayOnceOrWithoutEndOrWaitAndEndWithTheirSkin) {
    Wear(Xml("e", "container"), Sound(300, 0) + Sound(500, 2) + Sound(700, -1));
    ASSERT_TRUE(ears.ComesToHear(300));
    ASSERT_TRUE(world.StepUntil([] { return VRScript::GetElement("tone500")->Media().current > 0; }));
    ASSERT_TRUE(world.StepUntil([] { return VRScript::GetElement("tone700")->Media().duration > 0; }));
    world.Run(1.1);
    EXPECT_NEAR(ears.Loudness(300), 1, 0.02);
    EXPECT_NEAR(ears.Loudness(500), 0, 0.02) << "a skin's sound counts no rounds";
    EXPECT_NEAR(ears.Loudness(700), 0, 0.02);
    VRScript::ExecuteCommands(nullptr, "play(tone700)");
    EXPECT_NEAR(ears.Loudness(700), 1, 0.02);
    SkinGlobals::ResetSkin();
    EXPECT_EQ(ears.Loudness(300), 0);
}

TEST_F(SkinSounds, OneThatIsMissingIsNamedToTheAuthor) {
    Wear(Xml("e", "container"), "<sound><id>click</id><filename>a.ogg</filename><loop>-1</loop></sound>");
    ASSERT_TRUE(world.StepUntil([&] { return !mistakes.empty(); }));
    EXPECT_NE(mistakes[0].find("skin_snd_click.ogg"), std::string::npos) << mistakes[0];
    EXPECT_TRUE(world.Logged("skin_snd_click.ogg"));
}

} // namespace
} // namespace lumora
