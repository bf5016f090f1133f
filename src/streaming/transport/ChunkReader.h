#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// How one kind of stream cuts its frames. Each chunk begins with label, frame id, the frame's length and its own
/// place in it; behind them stand the stream's own fields.
struct ChunkLayout {
    static constexpr size_t commonSize = 12, datagramSize = 1436;
    static constexpr uint16_t ids = 1025;

    uint16_t label;
    /// Bytes of the stream's own fields.
    size_t fields;
    /// Where the last of them isn't 0, there are so many in all.
    size_t moreFields = 0;
    /// A frame that claims to be longer is dropped. All that are put together at the same time share this room.
    size_t longest = 16 << 20;
    /// A stream has one frame in the making, and gives it up for the next one. Other data may arrive side by side.
    size_t mostFrames = 1;

    static constexpr ChunkLayout Video() { return {1001, 3, 12}; }
    static constexpr ChunkLayout Sound() { return {2001, 2, 0, 256 << 10}; }
    static constexpr ChunkLayout PointCloud() { return {4001, 2}; }
    static constexpr ChunkLayout LargeData() { return {8001, 0, 0, 64 << 20, 16}; }
};

/// Puts frames together again from chunks that come in any order, twice, late, or with lengths that lie.
class ChunkReader {
public:
    explicit ChunkReader(const ChunkLayout& layout) : layout(layout) {}

    struct Frame {
        uint16_t id = 0;
        /// The stream's own fields, as its chunks repeat them.
        std::string fields;
        std::string data;
    };
    /// Takes any datagram and keeps those of its own stream. Gives the frame that this one completes.
    std::optional<Frame> Read(std::string_view chunk);
    /// Forgets what is incomplete: another sender begins.
    void Reset() { frames.clear(); }

private:
    struct Assembly {
        uint16_t id = 0;
        std::string data;
        size_t length = 0, received = 0;
        /// Where pieces that have arrived begin and end; neighbours are one.
        std::map<size_t, size_t> pieces;
        double lastTime = 0;
        /// Kept a while, so that a late double does not begin it anew.
        bool complete = false;

        bool Take(size_t offset, std::string_view part);
    };
    bool IsLate(uint16_t id, double now) const;
    Assembly* Begin(uint16_t id, size_t length, double now);
    size_t Room() const;

    ChunkLayout layout;
    /// The newest one last.
    std::deque<Assembly> frames;
};

} // namespace lumora
