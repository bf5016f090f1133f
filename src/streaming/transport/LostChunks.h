#pragma once

#include "streaming/transport/ChunkReader.h"
#include "streaming/transport/SentChunks.h"

#include <functional>

namespace lumora {

/// Gets chunks of a picture stream that were lost on the way from its sender again. Its frames build on each other, so
/// later ones wait for a missing one, though never for long. While nothing is lost, nothing waits or is asked for.
class LostChunks {
public:
    /// `use` gets the chunks of whole frames, in the order of their frames.
    using Use = std::function<void(const std::string& chunk)>;
    LostChunks(const ChunkLayout& layout, Use use) : layout(layout), use(std::move(use)) {}

    /// Takes any datagram, and keeps those of its own stream.
    void Take(std::string_view datagram);
    /// Call this once a frame. Returns the request to send now; empty: there is none.
    std::string Update();

private:
    struct Frame {
        /// When its first chunk or one of a later frame came, and when it was last asked for.
        double since = 0, asked = 0;
        uint32_t length = UINT32_MAX, received = 0;
        /// By their places in the frame.
        struct Piece {
            uint32_t end;
            std::string chunk;
        };
        std::map<uint32_t, Piece> pieces;

        bool IsWhole() const { return received == length; }
    };
    void Pass();
    void UseWholeFrames();
    void AddMissing(const Frame& frame, uint16_t id, std::vector<SentChunks::Part>& parts) const;

    ChunkLayout layout;
    Use use;
    /// The frame with the id `next`, and those after it. Of a frame that was lost whole, nothing is known.
    std::deque<Frame> frames;
    uint16_t next = 0;
    double lastUsed = -1;
    /// Chunks have come since the last update.
    bool arriving = false;
    /// The sender has sent something again. One that never does is an older device.
    bool answers = false;
    int unanswered = 0;
};

} // namespace lumora
