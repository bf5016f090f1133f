/*
 * Cuts a frame into parts, each behind a header with the frame's id, its length and the part's
 * offset.
 */
#include "streaming/transport/ChunkWriter.h"

#include "engine/base/ByteWriter.h"

namespace lumora {

std::vector<std::string> ChunkWriter::Write(std::string_view frame, std::string_view fields, bool wholePayload) {
    // With 3 fields and a chunkSize of 1436, room is 1421, or 1436 with wholePayload, which makes
    // datagrams of 1451. It must stay above 0.
    size_t header = ChunkLayout::commonSize + fields.size(), room = chunkSize - (wholePayload ? 0 : header);
    std::vector<std::string> chunks;
    chunks.reserve((frame.size() + room - 1) / room);
    for (size_t offset = 0; offset < frame.size(); offset += room) {
        std::string_view part = frame.substr(offset, room);
        ByteWriter chunk;
        chunk.U16(label);
        chunk.U16(id);
        chunk.U32(uint32_t(frame.size()));
        chunk.U32(uint32_t(offset));
        chunk.Raw(fields);
        chunk.Raw(part);
        chunks.push_back(chunk.Take());
    }
    if (!frame.empty()) id = uint16_t((id + 1) % ChunkLayout::ids);
    return chunks;
}

} // namespace lumora
