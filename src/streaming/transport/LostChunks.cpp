#include "streaming/transport/LostChunks.h"

#include "engine/base/Clock.h"
#include "engine/scene/Pace.h"

namespace lumora {

namespace {

/// In seconds: how long later frames wait for a missing one, and how long an answer may take before the next request.
constexpr double patience = 0.7, answerTime = 0.08;
/// A chunk that is this late was sent twice, or is no longer of use. Much later ones belong to a new stream.
constexpr double forgetting = 0.5;
constexpr int mostBehind = 64;
/// After so many frames for which no answer came, nothing waits any more.
constexpr int mostUnanswered = 5;

} // namespace

void LostChunks::Take(std::string_view datagram) {
    auto chunk = layout.Parse(datagram);
    if (!chunk || chunk->id >= ChunkLayout::ids) return;
    double now = Time::Real();
    int ahead = (chunk->id + ChunkLayout::ids - next) % ChunkLayout::ids;
    if (ahead >= ChunkLayout::ids - mostBehind && now - lastUsed < forgetting) return;
    if (ahead >= SentChunks::frames) {
        // The stream begins here, or so much is missing that it begins anew.
        while (!frames.empty()) Pass();
        next = chunk->id;
        ahead = 0;
    }
    while (int(frames.size()) <= ahead) frames.emplace_back().since = now;
    Frame& frame = frames[size_t(ahead)];
    arriving = true;
    if (frame.asked > 0 && ahead + 1 < int(frames.size())) answers = true; // of the last one, it may be the first time
    if (frame.length != chunk->length) frame.pieces.clear(), frame.received = 0;
    frame.length = uint32_t(chunk->length);
    auto offset = uint32_t(chunk->offset), end = uint32_t(chunk->offset + chunk->part.size());
    // Of a real frame, no parts overlap.
    if (frame.received + end - offset > frame.length || frame.pieces.size() >= ChunkLayout::mostPieces) return;
    if (frame.pieces.try_emplace(offset, end, std::string(datagram)).second) frame.received += end - offset;
    UseWholeFrames();
}

/// Goes on to the next frame. The reader counts one that is not whole as lost.
void LostChunks::Pass() {
    Frame frame = std::move(frames.front());
    frames.pop_front();
    next = uint16_t((next + 1) % ChunkLayout::ids);
    lastUsed = Time::Real();
    if (!frame.IsWhole()) return void(unanswered += frame.asked > 0);
    for (auto& [offset, piece] : frame.pieces) use(piece.chunk);
}

void LostChunks::UseWholeFrames() {
    while (!frames.empty() && frames.front().IsWhole()) Pass();
}

std::string LostChunks::Update() {
    double now = Time::Real();
    bool asks = answers || unanswered < mostUnanswered;
    while (frames.size() > 1 && (!asks || now - frames.front().since > patience)) Pass(), UseWholeFrames();
    bool lastArrives = std::exchange(arriving, false);
    if (!asks || frames.empty() || now - frames.back().since > patience) return {};
    Pace::Expect(0);
    std::vector<SentChunks::Part> parts;
    for (size_t i = 0; i < frames.size(); i++) {
        Frame& frame = frames[i];
        bool arrives = lastArrives && i + 1 == frames.size();
        if (arrives || frame.IsWhole() || now - frame.asked < answerTime) continue;
        frame.asked = now;
        AddMissing(frame, uint16_t((next + i) % ChunkLayout::ids), parts);
    }
    if (parts.empty()) return {};
    parts.resize(std::min(parts.size(), SentChunks::mostParts));
    return SentChunks::Request(parts);
}

void LostChunks::AddMissing(const Frame& frame, uint16_t id, std::vector<SentChunks::Part>& parts) const {
    uint32_t at = 0;
    for (auto& [offset, piece] : frame.pieces) {
        if (offset > at) parts.push_back({id, at, offset});
        at = std::max(at, piece.end);
    }
    if (at < frame.length) parts.push_back({id, at, frame.length});
}

} // namespace lumora
