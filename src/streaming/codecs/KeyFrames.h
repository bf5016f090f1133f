#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace lumora {

/// Tell by its first bytes what kind of frame came, without decoding it. Any bytes may be asked about.
struct VelaVPXCore {
    static bool IsVP8Keyframe(std::string_view frame);
    static bool IsVP9Keyframe(std::string_view frame);
};

struct VelaAOMCore {
    enum class Unit { SequenceHeader = 1, TemporalDelimiter = 2, FrameHeader = 3, Frame = 6 };

    /// A decoder can begin with it.
    static bool IsFirstOBUSequenceHeader(std::string_view frame);
    /// A key frame that is shown, with its sequence header before it.
    static bool IsAV1Keyframe(std::string_view frame);
    /// What the first unit of this kind holds.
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
        /// From its first byte on, which tells the type.
        std::string_view bytes;
    };
    static bool IsAnnexBFormat(std::string_view data);
    /// The next one from this place in the data on; none where there is none, or a part of one.
    static std::optional<Unit> GetNalUnit(std::string_view data, size_t offset = 0);
    /// Of data with start codes: the units that hold parts of pictures.
    static int CountSliceNALUs(std::string_view data);
};

} // namespace lumora
