/*
 * Checks how the picture settings survive storage, transfer as JSON and comparison. Numbers out of
 * range are repaired on loading, while text that is no JSON is put aside under another key and the
 * medium settings are used.
 */
#include "streaming/liveview/EncoderSettingsData.h"

#include "engine/base/KeyValueStore.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

using namespace lumora;

TEST(EncoderSettingsData, KeepsTheGuidesChoiceWithinItsLimits) {
    TestWorld world;
    EXPECT_FALSE(EncoderSettingsData::Load().HasChanged(EncoderSettingsData::Medium()));
    auto& store = KeyValueStore::Get();
    store.SetText("EncoderSettings", R"({"resolutionX":100,"quality":500,"fps":"x","audioSampleRate":12345})");
    EncoderSettingsData stored = EncoderSettingsData::Load();
    // The width 100 is raised to 320, the quality 500 lowered to 100, and the text in `fps`
    // replaced by 20. The height is missing and becomes 720. The sample rate is taken as it is.
    EXPECT_EQ(stored.ToString(), "Resolution: 320x720, FPS: 20, Quality: 100, ViewScale: (1, 1), MaxKeyframeInterval: "
                                 "30, AudioSampleRate: 12345");
    stored.audioSampleRate = 24000;
    stored.fps = 12.3f;
    stored.Save();
    EXPECT_FALSE(EncoderSettingsData::Load().HasChanged(stored, 0));
    store.SetText("EncoderSettings", "{damaged");
    EXPECT_FALSE(EncoderSettingsData::Load().HasChanged(EncoderSettingsData::Medium()));
    EXPECT_EQ(store.GetText("EncoderSettingsDamaged"), "{damaged");
    EXPECT_TRUE(world.Logged("Failed to load the stored settings"));
}

TEST(EncoderSettingsData, TravelsAsJsonAndSaysWhatIsWrong) {
    EncoderSettingsData data;
    data.clientListenPort = 4000;
    data.clientIP = "192.168.1.20";
    // AsSettingsRequest clears the port and the address, while plain ToJson carries them.
    EXPECT_EQ(
        data.AsSettingsRequest().ToJson(),
        R"({"action":"setEncoderSettings","clientListenPort":0,"clientIP":"","resolutionX":1280,"resolutionY":720,)"
        R"("fps":20.0,"quality":50,"viewScaleX":1.0,"viewScaleY":1.0,"maxKeyframeInterval":30,"audioSampleRate":0})");
    EXPECT_EQ(EncoderSettingsData::FromJson(data.ToJson())->clientIP, "192.168.1.20");
    EXPECT_EQ(data.Validate(), "");
    data.resolutionY = 100;
    data.fps = 0;
    // One problem is told at a time; the fps of 0 goes unmentioned.
    EXPECT_EQ(data.Validate(), "Resolution Y must be between 240 and 4096 (got 100)");

    EncoderSettingsData other = EncoderSettingsData::Medium(), same = other;
    // The tolerance for the rate lies between 0.005 and 0.02.
    other.fps = 30.005f;
    EXPECT_FALSE(other.NeedsEncoderRestart(same));
    other.fps = 30.02f;
    EXPECT_TRUE(other.NeedsEncoderRestart(same));
    other = same;
    other.viewScaleX = 0.5f;
    // A new view scale counts as a change but needs no restart.
    EXPECT_TRUE(other.HasChanged(same) && !other.NeedsEncoderRestart(same));
}
