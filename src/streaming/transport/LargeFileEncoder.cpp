/*
 * Queues data and sends it chunk by chunk: Update cuts the next waiting item only when the last
 * one's chunks are gone, then sends one chunk per call.
 */
#include "streaming/transport/LargeFileEncoder.h"

#include "engine/scene/MethodTable.h"
#include "streaming/transport/OverLink.h"

#include <random>

namespace lumora {

[[maybe_unused]] static const bool dataCanBeSent =
    MethodTable::Add<LargeFileEncoder>("SendLargeByte", [](LargeFileEncoder& encoder, std::string_view data) {
        encoder.SendLargeByte(std::string(data));
    });

void LargeFileEncoder::Start() {
    constexpr int step = 2048, most = 31;
    // Offsets are multiples of 2048 up to 61440. Ids add at most 1024, so the ranges of different
    // offsets don't overlap, and the highest, 62464, still fits 16 bits.
    offsetSequence = uint16_t(std::random_device()() % most * step);
    SendOverLink(onDataByteReadyEvent, *this, true);
}

uint16_t LargeFileEncoder::NextId() {
    localSequence = uint16_t((localSequence + 1) % ChunkLayout::ids);
    return uint16_t(offsetSequence + localSequence);
}

void LargeFileEncoder::Update() {
    if (chunks.empty() && !waiting.empty()) {
        ChunkLayout layout = ChunkLayout::LargeData();
        layout.label = uint16_t(label);
        ChunkWriter writer(layout, size_t(std::max(100, outputChunkSize)));
        // Replaces the writer's own count, which ends with this writer.
        writer.id = NextId();
        for (std::string& chunk : writer.Write(waiting.front(), {})) chunks.push_back(std::move(chunk));
        waiting.pop_front();
    }
    if (chunks.empty()) return;
    onDataByteReadyEvent(chunks.front());
    chunks.pop_front();
}

void LargeFileEncoder::OnDisable() {
    waiting.clear();
    chunks.clear();
}

} // namespace lumora
