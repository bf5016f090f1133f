#pragma once

#include "streaming/transport/ChunkReader.h"

#include <vector>

namespace lumora {

/// Cuts frames into chunks that fit a datagram each, and numbers the frames.
class ChunkWriter {
public:
    /// `chunkSize` counts the header, except where `wholePayload` leaves it to the data alone, as the codecs that send
    /// key frames have it.
    explicit ChunkWriter(const ChunkLayout& layout, size_t chunkSize = ChunkLayout::datagramSize)
        : label(layout.label), chunkSize(chunkSize) {}

    /// `fields` are the stream's own ones. An empty frame gives no chunk and takes no number.
    std::vector<std::string> Write(std::string_view frame, std::string_view fields, bool wholePayload = false);

    /// Of the next frame. Runs to 1024 and begins again at 0.
    uint16_t id = 0;

private:
    uint16_t label;
    size_t chunkSize;
};

} // namespace lumora
