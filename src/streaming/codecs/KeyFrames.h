#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace lumora {

/// Recognise the kind of a frame by its first bytes, without decoding it. The bytes may be anything.
struct VelaVPXCore {
    static bool IsVP8Keyframe(std::string_view frame);
    static bool IsVP9Keyframe(std::string_view frame);
};

struct VelaAOMCore {
    enum class Unit { SequenceHeader = 1, TemporalDelimiter = 2, FrameHeader = 3, Frame = 6 };

    /// Whether a decoder can begin with this frame.
    static bool IsFirstOBUSequenceHeader(std::string_view frame);
    /// A key frame that is shown, with its sequence header before it.
    static bool IsAV1Keyframe(std::string_view frame);
    /// The content of the first unit of this kind.
    static std::optional<std::string_view> ExtractAV1OBU(std::string_view frame, Unit kind);
};

/// The units of an H.264 stream. Each stands behind its length in four bytes, or behind a start code (Annex B).
struct VelaAVCCore {
    enum class VelaMediaNalUnitType {
        NonIDRSlice = 1,
        IDRSlice = 5,
        SEI = 6,
        SPS = 7,
        PPS = 8,
        AUD = 9,
        EndOfSequence = 10,
        EndOfStream = 11,
        FillerData = 12
    };
    struct Unit {
        VelaMediaNalUnitType type;
        /// The unit from its first byte on, which gives the type.
        std::string_view bytes;
    };
    static bool IsAnnexBFormat(std::string_view data);
    /// The next unit from this offset on; none when there is no complete one.
    static std::optional<Unit> GetNalUnit(std::string_view data, size_t offset = 0);
    /// Of data with start codes: the units that hold parts of pictures.
    static int CountSliceNALUs(std::string_view data);
};

} // namespace lumora
