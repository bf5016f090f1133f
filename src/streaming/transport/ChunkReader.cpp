/*
 * Rebuilds frames from datagrams. Read parses each one, turns away late ones, finds or begins the
 * assembly for its id, and lets Take fit the part in; the part that fills the last gap returns the
 * frame. Assemblies share the room of layout.longest, so a new frame can push out older ones.
 */
#include "streaming/transport/ChunkReader.h"

#include "engine/base/ByteReader.h"
#include "engine/base/Clock.h"

#include <algorithm>

namespace lumora {

namespace {

/// In seconds: a frame is given up when no chunk of it has come for this long.
constexpr double longestGap = 5;
/// A chunk with a slightly lower id belongs to an earlier frame, and not to a new stream.
constexpr int lateIds = 64;
constexpr double lateSeconds = 0.5;

} // namespace

std::optional<ChunkLayout::Chunk> ChunkLayout::Parse(std::string_view datagram) const {
    ByteReader reader(datagram);
    if (reader.U16() != label) return {};
    Chunk chunk{.id = reader.U16(), .length = reader.U32(), .offset = reader.U32(), .fields = {}, .part = {}};
    chunk.fields = reader.Raw(fields);
    // Video has 3 fields; if the third isn't 0, 9 more bytes follow, 12 in all.
    if (moreFields && !chunk.fields.empty() && chunk.fields.back()) chunk.fields += reader.Raw(moreFields - fields);
    chunk.part = reader.Raw(reader.Left());
    // Take and Begin rely on this: a part is never empty and lies inside its frame, whose length
    // is within the limit.
    if (chunk.part.empty() || chunk.length > longest || chunk.offset + chunk.part.size() > chunk.length) return {};
    return chunk;
}

/// Takes a part that fills a gap. A part that overlaps existing ones is a repetition or invalid.
bool ChunkReader::Assembly::Take(size_t offset, std::string_view part) {
    size_t end = offset + part.size();
    // Stored pieces don't overlap, so checking the two neighbours is enough. That also makes
    // received reach the frame's length only when no gap is left.
    auto after = pieces.lower_bound(offset);
    if (after != pieces.end() && after->first < end) return false;
    auto before = after == pieces.begin() ? pieces.end() : std::prev(after);
    if (before != pieces.end() && before->second > offset) return false;
    if (pieces.size() >= ChunkLayout::mostPieces) return false;

    if (data.size() < end) data.resize(end);
    std::ranges::copy(part, data.begin() + std::ptrdiff_t(offset));
    received += part.size();
    // With 0-100 and 200-300 stored, a part 100-200 takes over the later piece here and then
    // extends the earlier one, leaving 0-300.
    if (after != pieces.end() && after->first == end) {
        end = after->second;
        pieces.erase(after);
    }
    if (before != pieces.end() && before->second == offset)
        before->second = end;
    else
        pieces[offset] = end;
    return true;
}

bool ChunkReader::IsLate(uint16_t id, double now) const {
    if (layout.mostFrames > 1 || frames.empty()) return false;
    // Wraps around: with 3 as the newest id, 1020 gives (3 + 1025 - 1020) % 1025 = 8, which is
    // late.
    int behind = (frames.back().id + ChunkLayout::ids - id) % ChunkLayout::ids;
    return behind > 0 && behind <= lateIds && now - frames.back().lastTime < lateSeconds;
}

size_t ChunkReader::Room() const {
    size_t taken = 0;
    for (auto& assembly : frames) taken += assembly.complete ? 0 : assembly.length;
    return layout.longest - taken;
}

void ChunkReader::CountBefore(uint16_t id) {
    if (frames.empty() || frames.back().id == id) return;
    int ahead = (id + ChunkLayout::ids - frames.back().id) % ChunkLayout::ids;
    // After a larger step, this is another stream.
    constexpr int mostLost = 300;
    // From 1023 to 1 is a step of 3: three frames sent, of which at most the old one counts as
    // whole.
    tally.sent += ahead <= mostLost ? ahead : 1;
    tally.whole += frames.back().complete;
}

ChunkReader::Assembly* ChunkReader::Begin(uint16_t id, size_t length, double now) {
    // Must come first, as it reads the frame that the next lines may remove.
    CountBefore(id);
    std::erase_if(frames, [&](auto& old) { return old.id == id || now - old.lastTime > longestGap; });
    while (!frames.empty() && (frames.size() >= layout.mostFrames || Room() < length)) frames.pop_front();
    Assembly& fresh = frames.emplace_back();
    fresh.id = id;
    fresh.length = length;
    fresh.data.reserve(length);
    return &fresh;
}

std::optional<ChunkReader::Frame> ChunkReader::Read(std::string_view datagram) {
    auto chunk = layout.Parse(datagram);
    double now = Time::Real();
    if (!chunk || IsLate(chunk->id, now)) return {};
    auto known = std::ranges::find(frames, chunk->id, [](auto& assembly) { return assembly.id; });
    // Ids come round again, so another length or a long silence means a new frame.
    bool goesOn = known != frames.end() && known->length == chunk->length && now - known->lastTime < longestGap;
    Assembly& assembly = goesOn ? *known : *Begin(chunk->id, chunk->length, now);
    assembly.lastTime = now;
    if (assembly.complete || !assembly.Take(chunk->offset, chunk->part) || assembly.received < chunk->length) return {};
    assembly.complete = true;
    assembly.pieces.clear();
    return Frame{chunk->id, std::move(chunk->fields), std::move(assembly.data)};
}

} // namespace lumora
