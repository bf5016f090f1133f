/*
 * Finds key frames and units in encoded video by looking at a few header bits. VP8 and VP9 need
 * only the first bytes of a frame. AV1 frames are walked unit by unit, and H.264 data are split at
 * start codes or length fields. Results that hold bytes are views into the caller's data, which
 * must outlive them.
 */
#include "streaming/codecs/KeyFrames.h"

#include "engine/base/ByteReader.h"

#include <algorithm>

namespace lumora {

namespace {

// Also keeps the fixed positions read below inside the frame.
constexpr size_t shortestFrame = 10;
// The lengths are given because a plain literal would end at its first zero byte.
constexpr std::string_view startCode("\0\0\1", 3), longStartCode("\0\0\0\1", 4);

/// Goes from unit to unit of an AV1 frame, and ends at the first damaged one.
class Units {
public:
    explicit Units(std::string_view frame) : rest(frame) {}

    // Reads the header byte, an optional extension byte, and the length. A unit without a length
    // field ends the walk.
    bool Next() {
        if (rest.empty()) return false;
        auto header = uint8_t(rest[0]);
        bool extended = header & 4, sized = header & 2;
        kind = header >> 3 & 15;
        size_t at = extended ? 2 : 1;
        uint64_t size = 0;
        // The length comes in groups of seven bits, lowest first, and a set top bit announces
        // another byte: 0x96 0x01 is 22 + (1 << 7) = 150. Five bytes are the limit.
        for (int shift = 0;; shift += 7) {
            if (!sized || at >= rest.size() || shift > 28) return false;
            auto byte = uint8_t(rest[at++]);
            size |= uint64_t(byte & 127) << shift;
            if (!(byte & 128)) break;
        }
        // `at` is never beyond the end here, so the subtraction cannot wrap.
        if (size > rest.size() - at) return false;
        content = rest.substr(at, size);
        rest.remove_prefix(at + size);
        return true;
    }

    int kind = 0;
    std::string_view content;

private:
    std::string_view rest;
};

} // namespace

bool VelaVPXCore::IsVP8Keyframe(std::string_view frame) {
    return frame.size() >= shortestFrame && !(frame[0] & 1) && frame.substr(3, 3) == "\x9d\x01\x2a";
}

bool VelaVPXCore::IsVP9Keyframe(std::string_view frame) {
    // The mask leaves out the bit 0x04, which marks a frame that is not a key frame: 0x82 and 0x86
    // both pass, and the line below decides.
    if (frame.size() < shortestFrame || (frame[0] & 0xcb) != 0x82) return false;
    // With more colours than usual, the mark is in another place.
    return frame[0] & 0x20 ? !(frame[0] & 4) : frame.substr(1, 3) == "\x49\x83\x42";
}

bool VelaAOMCore::IsFirstOBUSequenceHeader(std::string_view frame) {
    if (frame.size() < 3) return false;
    // Skips an empty temporal delimiter. At least three bytes are present, so index 2 is valid.
    size_t first = frame.starts_with(std::string_view("\x12\0", 2)) ? 2 : 0;
    return (frame[first] & 0x78) == int(Unit::SequenceHeader) << 3;
}

bool VelaAOMCore::IsAV1Keyframe(std::string_view frame) {
    bool described = false;
    for (Units units(frame); units.Next();) {
        described |= units.kind == int(Unit::SequenceHeader);
        if (units.kind != int(Unit::FrameHeader) && units.kind != int(Unit::Frame)) continue;
        // A key frame has the type 0, is shown, and does not repeat an earlier frame.
        if (units.content.empty()) return false;
        // The top four bits must be 0001. Other frames are passed over, as a later one may match.
        if ((units.content[0] & 0xf0) == 0x10) return described;
    }
    return false;
}

std::optional<std::string_view> VelaAOMCore::ExtractAV1OBU(std::string_view frame, Unit kind) {
    for (Units units(frame); units.Next();)
        if (units.kind == int(kind)) return units.content;
    return {};
}

bool VelaAVCCore::IsAnnexBFormat(std::string_view data) {
    return data.size() >= 4 && (data.starts_with(startCode) || data.starts_with(longStartCode));
}

std::optional<VelaAVCCore::Unit> VelaAVCCore::GetNalUnit(std::string_view data, size_t offset) {
    std::string_view unit = data.substr(std::min(offset, data.size()));
    // The start of the data decides the format, not the bytes at the offset. With length fields,
    // the offset must lie on one.
    if (IsAnnexBFormat(data)) {
        size_t code = unit.find(startCode);
        if (code == std::string_view::npos) return {};
        unit.remove_prefix(code + startCode.size());
        // The long code is searched too, so that its extra zero does not count as the end of this
        // unit. In 67 aa 00 00 00 01 68 the codes are found at 3 and 2, which leaves 67 aa.
        unit = unit.substr(0, std::min(unit.find(startCode), unit.find(longStartCode)));
    } else {
        ByteReader reader(unit);
        uint32_t size = 0;
        for (int i = 0; i < 4; i++) size = size << 8 | reader.U8();
        unit = reader.Raw(size);
        if (reader.Failed()) return {};
    }
    if (unit.empty()) return {};
    return Unit{VelaMediaNalUnitType(unit[0] & 0x1f), unit};
}

int VelaAVCCore::CountSliceNALUs(std::string_view data) {
    int slices = 0;
    // The short code is also the tail of the long one, so both kinds are found, once each.
    for (size_t code = 0; (code = data.find(startCode, code)) != std::string_view::npos; code += startCode.size()) {
        // For example, 0x41 and 0x65 both give 1 under the mask, while 0x67 gives 3.
        size_t first = code + startCode.size();
        // Of the types, 1 and 5 alone differ in the third bit only.
        slices += first < data.size() && (data[first] & 0x1b) == int(VelaMediaNalUnitType::NonIDRSlice);
    }
    return slices;
}

} // namespace lumora
