/*
 * Sends small drawn pictures through the real video and JPEG codecs and compares what comes back,
 * then checks on hand-made bytes how frames and units are recognised. Fields draws the picture,
 * Settings sets up an encoder for it, and Difference measures the loss by four samples in each
 * plane. Frames can depend on those before them, so a series of pictures goes through one encoder
 * and one decoder. The expectations about key frames count on the interval of 10 in Settings.
 */
#include "streaming/codecs/VideoCodec.h"
#include "streaming/codecs/KeyFrames.h"
#include "streaming/codecs/VelaJPEGCore.h"

#include <gtest/gtest.h>
#include <sanitizer/lsan_interface.h>

#include <random>

extern "C" {
#include <libavcodec/avcodec.h>
}

using namespace lumora;

namespace {

// Both sides are whole blocks of 16 (20 and 11), and halved colour planes come out even at 160 x
// 88.
constexpr glm::ivec2 size{320, 176};

/// Four fields of one colour each. `moved` shifts them a little.
VelaFrameData Fields(VelaChromaSubsampling subsampling, int moved = 0) {
    // One row for each field and one column for each plane, so a picture with a single plane uses
    // the first column only.
    constexpr uint8_t values[4][3]{{50, 90, 200}, {200, 128, 128}, {90, 220, 60}, {150, 40, 150}};
    std::vector<uint8_t*> fill;
    VelaFrameData picture(size, subsampling, &fill);
    for (size_t plane = 0; plane < fill.size(); plane++) {
        auto [bytes, width, height, stride] = picture.planes[plane];
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++) {
                // The shift is scaled to the plane: with `moved` 11 the border goes from 160 to
                // 149 in a plane 320 wide, and from 80 to 75 in one 160 wide. The samples of
                // Difference at a quarter and three quarters stay well inside their fields.
                int field = (x + moved * width / size.x < width / 2 ? 0 : 1) + (y < height / 2 ? 0 : 2);
                fill[plane][y * stride + x] = values[field][plane];
            }
    }
    return picture;
}

/// The largest difference in the middle of any field.
int Difference(const VelaFrameData& seen, const VelaFrameData& wanted) {
    // More than two bytes can differ, which is 255, so a wrong size fails every limit used here.
    if (seen.Size() != wanted.Size()) return 1000;
    int largest = 0;
    // Goes by the planes of `wanted`: for a gray picture only the brightness is compared, even if
    // the decoder adds colour planes.
    for (size_t plane = 0; plane < wanted.planes.size(); plane++)
        for (glm::vec2 place : {glm::vec2(0.25f, 0.25f), {0.75f, 0.25f}, {0.25f, 0.75f}, {0.75f, 0.75f}}) {
            auto at = [place](const VelaFrameData::Plane& from) {
                glm::ivec2 pixel = place * glm::vec2(from.width, from.height);
                return int(from.bytes[pixel.y * from.stride + pixel.x]);
            };
            largest = std::max(largest, std::abs(at(seen.planes[plane]) - at(wanted.planes[plane])));
        }
    return largest;
}

VideoEncoderSettings Settings(LiveViewCodec kind, VelaChromaSubsampling subsampling) {
    return {.kind = kind,
            .size = size,
            .subsampling = subsampling,
            .framesPerSecond = 20,
            .bitrate = 1'000'000,
            .maxKeyframeInterval = 10};
}

// An AV1 key frame counts only with a sequence header in front, because a decoder that starts
// there needs one before it can read a frame.
bool IsKeyFrame(LiveViewCodec kind, const std::string& frame) {
    return kind == LiveViewCodec::VP8 ? VelaVPXCore::IsVP8Keyframe(frame)
           : kind == LiveViewCodec::VP9
               ? VelaVPXCore::IsVP9Keyframe(frame)
               : VelaAOMCore::IsAV1Keyframe(frame) && VelaAOMCore::IsFirstOBUSequenceHeader(frame);
}

} // namespace

TEST(VideoCodec, KeepsColoursAndFindsItsKeyFrames) {
    using enum VelaChromaSubsampling;
    struct Case {
        LiveViewCodec kind;
        VelaChromaSubsampling subsampling;
    };
    for (auto [kind, subsampling] :
         {Case{LiveViewCodec::VP8, Subsampling420}, Case{LiveViewCodec::VP8, Gray},
          Case{LiveViewCodec::VP9, Subsampling420}, Case{LiveViewCodec::VP9, Subsampling444},
          Case{LiveViewCodec::AV1, Subsampling420}, Case{LiveViewCodec::AV1, Subsampling444}}) {
        SCOPED_TRACE(fmt::format("kind {}, subsampling {}", int(kind), int(subsampling)));
        VideoEncoder encoder(Settings(kind, subsampling));
        VideoDecoder decoder(kind, 2, false);
        for (int i = 0; i < 12; i++) {
            VelaFrameData picture = Fields(subsampling, i);
            std::string frame = encoder.Encode(picture);
            // One picture in has to give one frame out at once; an encoder that holds pictures
            // back fails here.
            ASSERT_FALSE(frame.empty()) << "picture " << i;
            EXPECT_EQ(IsKeyFrame(kind, frame), i % 10 == 0) << "picture " << i;
            std::optional<VelaFrameData> seen = decoder.Decode(frame);
            ASSERT_TRUE(seen) << "picture " << i;
            EXPECT_LE(Difference(*seen, picture), 12) << "picture " << i;
            // VP8 knows only 4:2:0, so a gray picture need not come back as gray.
            if (subsampling != Gray) EXPECT_EQ(seen->Subsampling(), subsampling);
        }
    }
}

TEST(VideoCodec, SendsSomethingAtTheLowestRate) {
    for (LiveViewCodec kind : {LiveViewCodec::VP8, LiveViewCodec::VP9, LiveViewCodec::AV1}) {
        VideoEncoderSettings settings = Settings(kind, VelaChromaSubsampling::Subsampling420);
        // The rate for one pixel once a second, far below what 320 x 176 at 20 pictures a second
        // needs. The first frame has to come out all the same.
        settings.bitrate = VelaMediaCore::GetVPXBitrate(1, 1, 1, 1, VelaMediaVPXVersion::VP8);
        EXPECT_FALSE(VideoEncoder(settings).Encode(Fields(settings.subsampling)).empty());
    }
}

TEST(VideoCodec, DropsWhatIsDamaged) {
    // Since version 63, the library loses the packet of a damaged frame.
    std::optional<__lsan::ScopedDisabler> leaking;
    // The upper bits of the version are the major number. The disabler lasts to the end of the
    // test, so nothing allocated by this thread from here on is reported as a leak.
    if (avcodec_version() >> 16 >= 63) leaking.emplace();
    for (LiveViewCodec kind : {LiveViewCodec::VP8, LiveViewCodec::VP9, LiveViewCodec::AV1}) {
        VideoEncoder encoder(Settings(kind, VelaChromaSubsampling::Subsampling420));
        VideoDecoder decoder(kind, 2, false);
        // The fixed seed makes the same random numbers in every run.
        std::mt19937 random(7);
        for (int i = 0; i < 40; i++) {
            std::string frame = encoder.Encode(Fields(VelaChromaSubsampling::Subsampling420, i));
            // The encoder has already gone on to the next picture, so for the decoder this frame
            // is lost on the way.
            if (i % 10 == 9) continue;
            // Of the key frames, 0 and 30 arrive whole, 10 is hit, and 20 is both hit and cut in
            // half, since 20 % 3 is 2 and 20 % 7 is 6.
            if (i % 3)
                for (int hit = 0; hit < 5; hit++) frame[random() % frame.size()] = char(random());
            if (i % 7 == 6) frame.resize(frame.size() / 2);
            // A damaged frame may give a picture or nothing. Colours are not compared; only the
            // width is held to the limit, as a broken header can claim another size.
            if (auto seen = decoder.Decode(frame)) EXPECT_LE(seen->Size().x, VideoDecoder::largestSide);
        }
        // Complete key frames get the decoder going again soon.
        VideoEncoderSettings settings = Settings(kind, VelaChromaSubsampling::Subsampling420);
        settings.maxKeyframeInterval = 1;
        VideoEncoder fresh(settings);
        VelaFrameData picture = Fields(VelaChromaSubsampling::Subsampling420);
        std::optional<VelaFrameData> seen;
        // The decoder is still the one that got the damage. With an interval of 1 each frame is a
        // key frame and needs nothing that was missed, so three tries have to be enough.
        for (int i = 0; i < 3 && !seen; i++) seen = decoder.Decode(fresh.Encode(picture));
        ASSERT_TRUE(seen) << int(kind);
        EXPECT_LE(Difference(*seen, picture), 12) << int(kind);
    }
}

TEST(VelaJPEGCore, KeepsColours) {
    using enum VelaMediaCompressionMode;
    for (auto subsampling :
         {VelaChromaSubsampling::Subsampling444, VelaChromaSubsampling::Subsampling420, VelaChromaSubsampling::Gray})
        for (auto mode : {OptimizeForLatency, OptimizeForSize}) {
            VelaFrameData picture = Fields(subsampling);
            std::string jpeg = VelaJPEGCore::Encode(picture, 70, mode);
            EXPECT_EQ(VelaJPEGCore::TryGetJPEGSize(jpeg), size);
            std::optional<VelaFrameData> seen = VelaJPEGCore::Decode(jpeg);
            ASSERT_TRUE(seen);
            EXPECT_EQ(seen->Subsampling(), subsampling);
            EXPECT_LE(Difference(*seen, picture), 4);
            // Half a JPEG gives nothing at all instead of a picture with a part missing.
            EXPECT_FALSE(VelaJPEGCore::Decode(jpeg.substr(0, jpeg.size() / 2)));
        }
}

TEST(VelaAVCCore, FindsTheUnitsOfBothFormats) {
    using Core = VelaAVCCore;
    using enum Core::VelaMediaNalUnitType;
    // A parameter set, a key frame, and a frame that depends on it.
    const std::string coded("\0\0\0\1\x67\x42\0\0\1\x65\x88\0\0\0\1\x41\x9a", 17);
    // Here four bytes, highest first, give the length of each unit, where `coded` has start codes
    // of three or four bytes. The text lengths are spelled out because the first zero byte would
    // end the text.
    const std::string sized("\0\0\0\2\x67\x42\0\0\0\1\x68", 11);
    EXPECT_TRUE(Core::IsAnnexBFormat(coded));
    EXPECT_FALSE(Core::IsAnnexBFormat(sized));
    EXPECT_EQ(Core::CountSliceNALUs(coded), 2);
    // The low five bits of a unit's first byte are its type: 0x67 gives 7 for SPS, 0x65 gives 5
    // for IDRSlice. The offsets point to the start code or length in front of the unit.
    for (auto& [data, offset, type, bytes] : {std::tuple(coded, 0, SPS, "\x67\x42"),
                                              {coded, 6, IDRSlice, "\x65\x88"},
                                              {coded, 11, NonIDRSlice, "\x41\x9a"},
                                              {sized, 0, SPS, "\x67\x42"},
                                              {sized, 6, PPS, "\x68"}}) {
        auto unit = Core::GetNalUnit(data, size_t(offset));
        ASSERT_TRUE(unit) << offset;
        EXPECT_TRUE(unit->type == type && unit->bytes == bytes) << offset;
    }
    EXPECT_FALSE(Core::GetNalUnit(sized.substr(0, 5))) << "cut short";
    EXPECT_FALSE(Core::GetNalUnit(sized, 11));
    // 15 is where the bytes of the last unit begin, and no further start code follows.
    EXPECT_FALSE(Core::GetNalUnit(coded, 15));
}

TEST(KeyFrames, AreKnownByTheirFirstBytes) {
    auto bytes = [](std::initializer_list<int> values) {
        std::string text;
        for (int value : values) text += char(value);
        return text;
    };
    struct Case {
        bool (*test)(std::string_view);
        std::string frame;
        bool expected;
    };
    using Vpx = VelaVPXCore;
    using Aom = VelaAOMCore;
    // A VP8 key frame has the lowest bit of its first byte clear, and behind three bytes come 9d
    // 01 2a and the size: 0, 5 is 1280 and 0xd0, 2 is 720, so nine bytes are one too few. In AV1,
    // bits 3 to 6 hold the type: 0x12 is a temporal delimiter, which may come first, 0x0a a
    // sequence header and 0x32 a frame. 0x10 starts a shown key frame, 0x30 an inter frame. The
    // size ff ff ff ff 0f means 4294967295, with one byte left.
    for (auto& [test, frame, expected] :
         std::vector<Case>{{Vpx::IsVP8Keyframe, bytes({0x10, 0, 0, 0x9d, 1, 0x2a, 0, 5, 0xd0, 2}), true},
                           {Vpx::IsVP8Keyframe, bytes({0x11, 0, 0, 0x9d, 1, 0x2a, 0, 5, 0xd0, 2}), false},
                           {Vpx::IsVP8Keyframe, bytes({0x10, 0, 0, 0x9d, 1, 0x2a, 0, 5, 0xd0}), false},
                           {Vpx::IsVP9Keyframe, bytes({0x82, 0x49, 0x83, 0x42, 0, 0, 0, 0, 0, 0}), true},
                           {Vpx::IsVP9Keyframe, bytes({0x83, 0x49, 0x83, 0x42, 0, 0, 0, 0, 0, 0}), false},
                           {Vpx::IsVP9Keyframe, bytes({0x82, 0x49, 0x83, 0x43, 0, 0, 0, 0, 0, 0}), false},
                           {Vpx::IsVP9Keyframe, bytes({0xa2, 0, 0, 0, 0, 0, 0, 0, 0, 0}), true},
                           {Aom::IsFirstOBUSequenceHeader, bytes({0x12, 0, 0x0a, 0x0b}), true},
                           {Aom::IsFirstOBUSequenceHeader, bytes({0x0a, 0x0b, 0}), true},
                           {Aom::IsFirstOBUSequenceHeader, bytes({0x12, 5, 0x0a}), false},
                           {Aom::IsFirstOBUSequenceHeader, bytes({0x12, 0}), false},
                           {Aom::IsFirstOBUSequenceHeader, bytes({0x32, 0, 0}), false},
                           // A sequence header of one byte, then a frame of one byte; no header; a wrong size.
                           {Aom::IsAV1Keyframe, bytes({0x12, 0, 0x0a, 1, 0, 0x32, 1, 0x10}), true},
                           {Aom::IsAV1Keyframe, bytes({0x12, 0, 0x32, 1, 0x10}), false},
                           {Aom::IsAV1Keyframe, bytes({0x0a, 1, 0, 0x32, 0xff, 0xff, 0xff, 0xff, 0x0f, 0x10}), false},
                           {Aom::IsAV1Keyframe, bytes({0x0a, 1, 0, 0x32, 1, 0x30}), false}})
        EXPECT_EQ(test(frame), expected) << "byte " << int(uint8_t(frame[0])) << " of " << frame.size();
}
