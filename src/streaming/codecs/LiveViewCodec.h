#pragma once

#include "foundation/edition/AppStreamSettings.h"
#include "foundation/edition/EnumTables.h"
#include "streaming/codecs/KeyFrames.h"
#include "streaming/codecs/VelaMediaCore.h"

#include <algorithm>
#include <array>

namespace lumora {

/// The format of a frame in a picture stream. Chunks of the formats whose name begins with "Vela" contain this number.
/// The others are for programs that know the format.
enum class VelaMediaFrameFormat : uint8_t {
    RGBA = 0,
    YUV = 1,
    MJPEG = 10,
    VelaMJPEG = 11,
    VPX = 20,
    VelaVPX = 21,
    AV1 = 30,
    VelaAV1 = 31
};

/// Everything in which one codec differs from the others. Senders, receivers, encoders and decoders read `codecs`.
struct CodecRow {
    LiveViewCodec codec;
    /// The formats of the codec's frames, without and with a header. Codecs may share a format: the first bytes of a
    /// stream tell them apart.
    VelaMediaFrameFormat bare, withHeader;
    /// Tells an encoder which codec is meant when several share a format.
    std::optional<VelaMediaVPXVersion> version;
    /// Every frame is a whole picture, made by VelaJPEGCore. The fields below are then unused, except `worthPacking`.
    bool stills = false;

    /// FFmpeg's names for the codec and for the software that encodes it.
    const char *name = "", *encoder = "";
    struct Option {
        const char *name = nullptr, *value = nullptr;
    };
    /// Options of the encoder, in addition to those that all encoders get.
    std::array<Option, 3> options{};
    /// The encoder's option "cpu-used" for a motion estimation level from 0, the best picture, to 16, the quickest.
    int (*speed)(int level) = nullptr;
    /// Bits a second, for a quality from 0 to 1.
    int (*bitrate)(int width, int height, int framesPerSecond, float quality) = nullptr;
    /// Up to this picture size, one thread is quicker than several.
    int pixelsForOneThread = 0;
    /// Whether the codec takes pictures with full colour resolution.
    bool fullColours = true;
    /// Whether it is worth trying to zip the encoded frames.
    bool worthPacking = false;

    /// Whether a decoder can begin with this frame.
    bool (*begins)(std::string_view frame) = nullptr;
    /// Whether this frame is a complete picture that does not depend on earlier frames.
    bool (*standsAlone)(std::string_view frame) = nullptr;
    /// The codec's name in the log, and the class that logs.
    const char *logName = "", *logClass = "";

    constexpr bool Has(VelaMediaFrameFormat format) const { return format == bare || format == withHeader; }
};

inline constexpr CodecRow codecs[]{
    {.codec = LiveViewCodec::VP8,
     .bare = VelaMediaFrameFormat::VPX,
     .withHeader = VelaMediaFrameFormat::VelaVPX,
     .version = VelaMediaVPXVersion::VP8,
     .name = "vp8",
     .encoder = "libvpx",
     // With "error-resilient", a receiver that has missed a frame sees the next ones almost complete, instead of noise
     // until the next key frame.
     .options = {{{"deadline", "realtime"}, {"auto-alt-ref", "0"}, {"error-resilient", "default"}}},
     // A positive number would let VP8 take half the time between two pictures to improve each: they would come late.
     .speed = [](int level) { return -std::clamp(level, 1, 16); },
     .bitrate =
         [](int width, int height, int framesPerSecond, float quality) {
             return VelaMediaCore::GetVPXBitrate(width, height, framesPerSecond, quality, VelaMediaVPXVersion::VP8);
         },
     // Threads of VP8 use the processor while they wait for each other: on a busy machine, two need far longer than
     // one.
     .pixelsForOneThread = 1920 * 1088,
     .fullColours = false,
     .worthPacking = true,
     .begins = VelaVPXCore::IsVP8Keyframe,
     .standsAlone = VelaVPXCore::IsVP8Keyframe,
     .logName = "VP8",
     .logClass = "VelaVPXCore"},
    {.codec = LiveViewCodec::VP9,
     .bare = VelaMediaFrameFormat::VPX,
     .withHeader = VelaMediaFrameFormat::VelaVPX,
     .version = VelaMediaVPXVersion::VP9,
     .name = "vp9",
     .encoder = "libvpx-vp9",
     .options = {{{"deadline", "realtime"}, {"auto-alt-ref", "0"}}},
     // VP9 refuses larger numbers.
     .speed = [](int level) { return std::clamp(level, 1, 9); },
     .bitrate =
         [](int width, int height, int framesPerSecond, float quality) {
             return VelaMediaCore::GetVPXBitrate(width, height, framesPerSecond, quality, VelaMediaVPXVersion::VP9);
         },
     .worthPacking = true,
     .begins = VelaVPXCore::IsVP9Keyframe,
     .standsAlone = VelaVPXCore::IsVP9Keyframe,
     .logName = "VP9",
     .logClass = "VelaVPXCore"},
    {.codec = LiveViewCodec::AV1,
     .bare = VelaMediaFrameFormat::AV1,
     .withHeader = VelaMediaFrameFormat::VelaAV1,
     .name = "av1",
     .encoder = "libaom-av1",
     .options = {{{"usage", "realtime"}}},
     // The encoder refuses numbers above 8, and would then use its slowest setting.
     .speed = [](int level) { return std::min(6 + std::clamp(level, 0, 16) / 4, 8); },
     .bitrate = VelaMediaCore::GetAV1Bitrate,
     .begins = VelaAOMCore::IsFirstOBUSequenceHeader,
     .standsAlone = VelaAOMCore::IsAV1Keyframe,
     .logName = "AOM",
     .logClass = "VelaAOMCore"},
    {.codec = LiveViewCodec::JPEG,
     .bare = VelaMediaFrameFormat::MJPEG,
     .withHeader = VelaMediaFrameFormat::VelaMJPEG,
     .stills = true,
     .worthPacking = true},
};

constexpr const CodecRow& RowOf(LiveViewCodec codec) { return codecs[size_t(codec)]; }

/// Null for uncompressed pictures, and for an unknown format.
constexpr const CodecRow* FindCodec(VelaMediaFrameFormat format, VelaMediaVPXVersion version) {
    for (const CodecRow& row : codecs)
        if (row.Has(format) && row.version.value_or(version) == version) return &row;
    return nullptr;
}

/// Whether the chunks name their format, so that any decoder can read them.
constexpr bool HasHeader(VelaMediaFrameFormat format) {
    return std::ranges::count(codecs, format, &CodecRow::withHeader) > 0;
}

static_assert(HasRowForEach(codecs, &CodecRow::codec), "the rows stand in the order of LiveViewCodec");
static_assert(std::ranges::none_of(codecs, [](auto& row) { return NameOf(row.withHeader).empty(); }),
              "settings find a format by its name, which only numbers up to 31 have");

} // namespace lumora
