/*
 * Packs Opus packets into one string and splits it again. The decoded packets are string views
 * that own no bytes, so the data must outlive them.
 */
#include "streaming/codecs/VelaOPUSCore.h"

#include "engine/base/ByteReader.h"

#include <fmt/format.h>

namespace lumora {

// Cuts off fractions of a sample. 48000 at 20 milliseconds gives 48 * 20 = 960.
int VelaOPUSCore::GetFrameSize(int sampleRate, double milliseconds) {
    for (int known : {8000, 16000, 24000, 48000})
        if (known == sampleRate) return int(sampleRate / 1000.0 * milliseconds);
    throw std::runtime_error(fmt::format("Unsupported sample rate: {}", sampleRate));
}

std::string VelaOPUSCore::EncodeMultipleByteArrays(const std::vector<std::string>& packets) {
    ByteWriter row;
    for (const std::string& packet : packets) {
        if (packet.size() > 65535) throw std::runtime_error("Chunk size exceeds 65535 bytes.");
        row.U32(uint32_t(packet.size()));
        row.Raw(packet);
    }
    return row.Take();
}

/// Ten seconds of sound. Packets of a byte or two can claim to be long, too.
static constexpr size_t mostPackets = 500;

std::optional<std::vector<std::string_view>> VelaOPUSCore::DecodeMultipleByteArrays(std::string_view data) {
    std::vector<std::string_view> packets;
    for (ByteReader row(data); row.Left() > 0;) {
        uint32_t length = row.U32();
        // One bad length, or a 501st packet, discards the packets already read as well.
        if (row.Failed() || length > INT32_MAX || packets.size() >= mostPackets) return {};
        // With a length of 100 and 40 bytes left, the last packet is those 40.
        packets.push_back(row.Raw(std::min<size_t>(length, row.Left())));
    }
    return packets;
}

} // namespace lumora
