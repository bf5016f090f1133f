#pragma once

#include "foundation/edition/AppStreamSettings.h"
#include "foundation/edition/EnumTables.h"
#include "streaming/codecs/KeyFrames.h"
#include "streaming/codecs/VelaMediaCore.h"

#include <algorithm>
#include <array>

namespace lumora {

/// What a frame of a picture stream is. The number travels with each chunk of those whose name begins with "Vela"; the
/// others are for programs that know what they get.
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

/// All in which one codec differs from the others. Whoever sends, receives, encodes or decodes asks this table.
struct CodecRow {
    LiveViewCodec codec;
    /// Its frames without a header and with one. Codecs may share them: a stream's first bytes tell which it is.
    VelaMediaFrameFormat bare, withHeader;
    /// Tells an encoder which codec is meant, where several share a format.
    std::optional<VelaMediaVPXVersion> version;
    /// Every frame is a whole picture, made by VelaJPEGCore: the rest of the row says nothing.
    bool stills = false;

    /// FFmpeg's names for the codec and for the software that encodes it.
    const char *name = "", *encoder = "";
    struct Option {
        const char *name = nullptr, *value = nullptr;
    };
    /// Of that software, beside those that all codecs have.
    std::array<Option, 3> options{};
    /// Its "cpu-used" for a motion estimation level from 0, the best picture, to 16, the quickest.
    int (*speed)(int level) = nullptr;
    /// For a quality from 0 to 1.
    int (*bitrate)(int width, int height, int framesPerSecond, float quality) = nullptr;
    /// Up to so many pixels one thread is quicker than several.
    int pixelsForOneThread = 0;
    /// Takes pictures that keep all of their colours.
    bool fullColours = true;
    /// Packing its frames once more may make those of a view smaller.
    bool worthPacking = false;

    /// A decoder can begin with this frame.
    bool (*begins)(std::string_view frame) = nullptr;
    /// This frame is a whole picture, which needs none before it.
    bool (*standsAlone)(std::string_view frame) = nullptr;
    /// What the log calls it, and who speaks there.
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
     // Whoever misses a frame sees the next ones nearly whole, instead of noise until the next key frame.
     .options = {{{"deadline", "realtime"}, {"auto-alt-ref", "0"}, {"error-resilient", "default"}}},
     // A positive number lets it take half the time between two pictures to make each better: it would come late.
     .speed = [](int level) { return -std::clamp(level, 1, 16); },
     .bitrate =
         [](int width, int height, int framesPerSecond, float quality) {
             return VelaMediaCore::GetVPXBitrate(width, height, framesPerSecond, quality, VelaMediaVPXVersion::VP8);
         },
     // Its threads turn in circles while they wait for each other: on a busy machine, two need far longer than one.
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
     // It refuses larger ones.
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
     // A number above 8 is refused, and leaves the slowest of all in force.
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

/// Null for plain pictures, and for a number that no codec has.
constexpr const CodecRow* FindCodec(VelaMediaFrameFormat format, VelaMediaVPXVersion version) {
    for (const CodecRow& row : codecs)
        if (row.Has(format) && row.version.value_or(version) == version) return &row;
    return nullptr;
}

/// Its chunks tell what they are, so that any decoder can take them.
constexpr bool HasHeader(VelaMediaFrameFormat format) {
    return std::ranges::count(codecs, format, &CodecRow::withHeader) > 0;
}

static_assert(HasRowForEach(codecs, &CodecRow::codec), "the rows stand in the order of LiveViewCodec");
static_assert(std::ranges::none_of(codecs, [](auto& row) { return NameOf(row.withHeader).empty(); }),
              "settings find a format by its name, which only numbers up to 31 have");

} // namespace lumora
