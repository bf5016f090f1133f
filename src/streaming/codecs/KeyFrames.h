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

} // namespace lumora
