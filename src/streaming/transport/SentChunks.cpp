#include "streaming/transport/SentChunks.h"

#include "engine/base/ByteReader.h"
#include "streaming/transport/ChunkReader.h"

#include <algorithm>

namespace lumora {

/// Part of the protocol. No stream has this label.
static constexpr uint16_t labelRequest = 102;
/// So many chunks are sent again for each new one. On a link that is no wider than the picture, more would only crowd
/// it out.
static constexpr double share = 0.75;

void SentChunks::Keep(std::string chunk) {
    ByteReader reader(chunk);
    reader.U16(); // the stream's label
    uint16_t frame = reader.U16();
    reader.U32(); // the frame's length
    uint32_t offset = reader.U32();
    auto isOld = [frame](const Sent& old) {
        return (frame + ChunkLayout::ids - old.frame) % ChunkLayout::ids >= frames;
    };
    while (!sent.empty() && isOld(sent.front())) sent.pop_front();
    sent.push_back({frame, offset, std::move(chunk)});
    allowed = std::min(allowed + share, mostAtOnce);
}

std::vector<std::string> SentChunks::Find(std::string_view datagram) {
    ByteReader reader(datagram);
    if (reader.U16() != labelRequest) return {};
    std::vector<Part> parts;
    while (reader.Left() > 0 && parts.size() < mostParts) {
        Part& part = parts.emplace_back();
        part.frame = reader.U16();
        part.from = reader.U32();
        part.to = reader.U32();
    }
    std::vector<std::string> found;
    if (reader.Failed()) return found;
    for (const Sent& one : sent) {
        if (allowed < 1) break;
        if (std::ranges::none_of(parts, [&](const Part& part) {
                return part.frame == one.frame && part.from <= one.offset && one.offset < part.to;
            }))
            continue;
        found.push_back(one.chunk);
        allowed--;
    }
    return found;
}

std::string SentChunks::Request(const std::vector<Part>& parts) {
    ByteWriter request;
    request.U16(labelRequest);
    for (const Part& part : parts) {
        request.U16(part.frame);
        request.U32(part.from);
        request.U32(part.to);
    }
    return request.Take();
}

} // namespace lumora
