#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// How a kind of stream divides its frames. Each chunk begins with the label, the frame's id and length, and the
/// chunk's place in it; then follow the stream's own fields.
struct ChunkLayout {
    static constexpr size_t commonSize = 12, datagramSize = 1436;
    static constexpr uint16_t ids = 1025;

    uint16_t label;
    /// Bytes of the stream's own fields.
    size_t fields;
    /// When the last of these fields isn't 0, there are this many.
    size_t moreFields = 0;
    /// Longer frames are dropped. All frames that are being put together share this room.
    size_t longest = 16 << 20;
    /// In a stream, a new frame replaces an incomplete one. Other data may arrive in parallel.
    size_t mostFrames = 1;

    static constexpr ChunkLayout Video() { return {1001, 3, 12}; }
    static constexpr ChunkLayout Sound() { return {2001, 2, 0, 256 << 10}; }
    static constexpr ChunkLayout PointCloud() { return {4001, 2}; }
    static constexpr ChunkLayout LargeData() { return {8001, 0, 0, 64 << 20, 16}; }

    /// The most parts of a frame with gaps between them; a frame with more is noise.
    static constexpr size_t mostPieces = 16384;

    struct Chunk {
        uint16_t id;
        /// The length of its frame, and where in it the chunk's part begins.
        size_t length, offset;
        std::string fields;
        std::string_view part;
    };
    /// Empty for datagrams of other streams, and for invalid ones.
    std::optional<Chunk> Parse(std::string_view datagram) const;
};

/// Puts frames together from chunks that may come in any order, twice, late, or with invalid lengths.
class ChunkReader {
public:
    explicit ChunkReader(const ChunkLayout& layout) : layout(layout) {}
    const ChunkLayout& Layout() const { return layout; }

    struct Frame {
        uint16_t id = 0;
        /// The stream's own fields, as its chunks repeat them.
        std::string fields;
        std::string data;
    };
    /// Takes any datagram, and keeps those of its own stream. Returns the frame that this one completes.
    std::optional<Frame> Read(std::string_view datagram);
    /// The frames of a stream that were sent so far, by their ids, and those of them that came whole. The last one may
    /// still be on its way, and is not counted.
    struct Tally {
        int sent = 0, whole = 0;
    };
    const Tally& Frames() const { return tally; }
    /// Drops incomplete frames, when another sender begins.
    void Reset() { frames.clear(); }

private:
    struct Assembly {
        uint16_t id = 0;
        std::string data;
        size_t length = 0, received = 0;
        /// Start and end of the parts that have arrived; adjacent ones are joined.
        std::map<size_t, size_t> pieces;
        double lastTime = 0;
        /// A complete frame is kept for a while, so that a repeated chunk does not start it again.
        bool complete = false;

        bool Take(size_t offset, std::string_view part);
    };
    bool IsLate(uint16_t id, double now) const;
    Assembly* Begin(uint16_t id, size_t length, double now);
    void CountBefore(uint16_t id);
    size_t Room() const;

    ChunkLayout layout;
    Tally tally;
    /// In the order of their arrival.
    std::deque<Assembly> frames;
};

} // namespace lumora
