#pragma once

#include "streaming/transport/ChunkReader.h"

#include <vector>

namespace lumora {

/// Cuts frames into chunks that fit a datagram each, and numbers the frames.
class ChunkWriter {
public:
    /// `chunkSize` includes the header. With `wholePayload` it means the data alone, as codecs with key frames expect.
    explicit ChunkWriter(const ChunkLayout& layout, size_t chunkSize = ChunkLayout::datagramSize)
        : label(layout.label), chunkSize(chunkSize) {}

    /// `fields` are the stream's own ones. An empty frame gives no chunk and takes no number.
    std::vector<std::string> Write(std::string_view frame, std::string_view fields, bool wholePayload = false);

    /// The next frame's id, which returns to 0 after 1024.
    uint16_t id = 0;

private:
    uint16_t label;
    size_t chunkSize;
};

} // namespace lumora
