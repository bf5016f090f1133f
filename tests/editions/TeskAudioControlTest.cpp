/*
 * Plays short tones from tour nodes and measures by pitch how loud the background is. The fixture
 * writes one sound file per Add and lists it in the open tour's audio, so all sounds have to be
 * added before Opens shows their node.
 */
#include "editions/extras/TeskAudioControl.h"
#include "media/sound/AudioManager.h"
#include "panorama/NodeWorld.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinVariables.h"
#include "support/Ears.h"

namespace lumora {
namespace {

struct TeskAudioControlTest : NodeWorld {
    TeskAudioControlTest() {
        Object::Create("VRScript").Add<VRScript>();
        AudioManager::Build();
        Object::Create("Volume").Add<TeskAudioControl>();
        for (const char* node : {"quiet", "shore", "talk"}) tour.AddNode(node, {120, 150, 130});
    }
    void Add(const std::string& node, int pitch, const std::string& name, const char* mode) {
        WriteFile(tour.Picture(node, 0).parent_path() / name, Tones({pitch}, 1));
        Record& record = TourState::open.audioDict[node].emplace_back();
        // The first pair settles the element type, a C string with a std::string, and the other
        // braces convert to it.
        for (auto& [key, value] : {std::pair("id", name), {"url", name}, {"loop", std::string("0")}, {"mode", mode}})
            record.Set(key, value);
    }
    // The skin variables are global, so a volume set here would reach the next test.
    ~TeskAudioControlTest() override { SkinVariables::Reset(); }
    Ears ears{world};
};

TEST_F(TeskAudioControlTest, TheBackgroundMakesRoomForOthers) {
    Add("quiet", 300, "sea.wav", "0");
    // Mode "1" plays beside the background. With "_nodip" in its name it leaves the 0.8 alone,
    // whereas voice.wav lowers wind.wav to 0.5.
    Add("quiet", 700, "bird_nodip.wav", "1");
    Add("shore", 300, "sea.wav", "0");
    Add("talk", 400, "wind.wav", "0");
    Add("talk", 500, "voice.wav", "1");
    SkinVariables::CreateVariable("u_background_volume", "number", "0.8");
    ASSERT_TRUE(Opens("quiet") && ears.ComesToHear(300));
    world.Run(2);
    EXPECT_NEAR(ears.Loudness(300), 0.8, 0.03);
    ASSERT_TRUE(Opens("shore"));
    world.Run(2);
    EXPECT_NEAR(ears.Loudness(300), 0.8, 0.03) << "it goes on";
    ASSERT_TRUE(Opens("talk") && ears.ComesToHear(400));
    world.Run(2);
    EXPECT_NEAR(ears.Loudness(400), 0.5, 0.03) << "half, where the skin does not say how loud";
}

} // namespace
} // namespace lumora
