/*
 * Pins exact results of the size, bitrate and sample rate arithmetic and of the byte layout that
 * joins Opus packets, all through static calls that share no state.
 */
#include "streaming/codecs/VelaMediaCore.h"
#include "streaming/codecs/VelaOPUSCore.h"

#include <gtest/gtest.h>

using namespace lumora;

TEST(VelaMediaCore, FitsSizesToWholeBlocks) {
    struct Case {
        glm::ivec2 size, fitted;
    };
    // 360 falls to 352 = 22 * 16, but 1440 falls to 1408 = 22 * 64 although 16 divides it, so
    // large pictures use larger blocks. 1080 is no multiple of 16 and stays as it is. Zero gives
    // one block of 16.
    for (auto [size, fitted] :
         {Case{{1280, 720}, {1280, 720}}, Case{{1920, 1080}, {1920, 1080}}, Case{{640, 360}, {640, 352}},
          Case{{1000, 1100}, {992, 1088}}, Case{{2560, 1440}, {2560, 1408}}, Case{{2049, 100}, {2048, 64}},
          Case{{1921, 1080}, {1920, 1080}}, Case{{0, 0}, {16, 16}}})
        EXPECT_EQ(VelaMediaCore::MatchPadSize(size), fitted) << size.x << " x " << size.y;
}

TEST(VelaMediaCore, GivesBitratesThatAllDevicesAgreeOn) {
    using enum VelaMediaVPXVersion;
    // 1280 * 720 * 20 is 18,432,000 pixels a second. Quality 0 gives 0.04 bits for each, 0.5 gives
    // 0.12, and 3 counts as 1 with 0.2. Rounding down leaves 3686399 instead of 3686400.
    EXPECT_EQ(VelaMediaCore::GetVPXBitrate(1280, 720, 20, 0, VP8), 737280);
    EXPECT_EQ(VelaMediaCore::GetVPXBitrate(1280, 720, 20, 0.5f, VP8), 2211840);
    EXPECT_EQ(VelaMediaCore::GetVPXBitrate(1280, 720, 20, 3, VP8), 3686399);
    EXPECT_EQ(VelaMediaCore::GetAV1Bitrate(1280, 720, 20, 0.5f), 921599);
    EXPECT_EQ(VelaMediaCore::GetAV1Bitrate(1280, 720, 20, 1), 1474560);
    EXPECT_EQ(VelaMediaCore::GetVPXBitrate(1, 1, 1, 1, VP9), 100);
}

TEST(VelaMediaCore, FindsTheNearestRateOfSound) {
    // Of two rates at the same distance the lower one wins: 20000 lies 4000 from both 16000 and
    // 24000.
    for (auto [rate, closest] :
         std::map<int, int>{{44100, 48000}, {20000, 16000}, {36000, 24000}, {32000, 24000}, {12000, 8000}, {0, 8000}})
        EXPECT_EQ(VelaMediaCore::GetClosestVelaMediaAudioSampleRate(rate), closest);
}

TEST(VelaOPUSCore, PacksSeveralPacketsIntoOne) {
    using Core = VelaOPUSCore;
    std::string row = Core::EncodeMultipleByteArrays({"abc", ""});
    // Each packet follows its length in four bytes, lowest first: 4 + 3 and 4 + 0 make 11.
    EXPECT_EQ(row, std::string("\3\0\0\0abc\0\0\0\0", 11));
    EXPECT_EQ(Core::DecodeMultipleByteArrays(row), (std::vector<std::string_view>{"abc", ""}));
    EXPECT_EQ(Core::DecodeMultipleByteArrays(""), std::vector<std::string_view>());
    // A last packet cut short is given as far as it goes, but two bytes left over, too few for a
    // length, spoil the whole row.
    EXPECT_EQ(Core::DecodeMultipleByteArrays(std::string_view("\5\0\0\0ab", 6)), std::vector<std::string_view>{"ab"});
    EXPECT_FALSE(Core::DecodeMultipleByteArrays(row + "\1\1"));
    EXPECT_FALSE(Core::DecodeMultipleByteArrays("\xff\xff\xff\xff"));
    EXPECT_FALSE(Core::DecodeMultipleByteArrays(Core::EncodeMultipleByteArrays(std::vector<std::string>(50000, "x"))))
        << "an hour of sound in one packet";
    EXPECT_EQ(Core::EncodeMultipleByteArrays({std::string(65535, 'x')}).size(), 65539);
    EXPECT_THROW(Core::EncodeMultipleByteArrays({std::string(65536, 'x')}), std::runtime_error);
    EXPECT_EQ(Core::GetFrameSize(48000, 2.5), 120);
    EXPECT_EQ(Core::GetFrameSize(24000), 480);
    EXPECT_THROW(Core::GetFrameSize(12000), std::runtime_error);
}
