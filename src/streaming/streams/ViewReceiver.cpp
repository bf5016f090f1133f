/*
 * Frames are decoded one after another on a worker, and Update shows only the last picture that is
 * ready. A key frame chooses the codec and starts the stream afresh; after a gap in the numbers,
 * other frames are dropped until the next one. Stop ends the worker first, because the decoder is
 * used on its thread.
 */
#include "streaming/streams/ViewReceiver.h"

#include "engine/base/Gzip.h"

#include <ranges>

namespace lumora {

/// Where the size of the picture follows the codec's own bytes.
static constexpr size_t sizeBytes = 4;

void ViewReceiver::Take(Frame frame) {
    if (!worker) {
        // Copied before the worker exists, so that its thread does not read the public settings
        // while the program changes them.
        threads = threadCount;
        hardware = tryHardwareAcceleration;
        auto decode = [this](Frame received) -> std::optional<Shown> {
            if (received.gzipped) received.data = Gunzip(received.data, ChunkLayout::Video().longest);
            std::optional<VelaFrameData> picture = Decode(received);
            if (!picture) return {};
            return Shown{std::move(*picture), std::move(received.note)};
        };
        worker.emplace(CodecWorker<Frame, Shown>::Takes::All, std::move(decode),
                       [this](Shown shown) { newest = std::move(shown); });
    }
    worker->Put(std::move(frame));
}

void ViewReceiver::Update() {
    // Each finished picture overwrites newest, so of three that are ready the first two are never
    // shown.
    if (worker) worker->GiveNow();
    if (std::optional<Shown> shown = std::exchange(newest, std::nullopt)) show(shown->picture, shown->note);
}

void ViewReceiver::Stop() {
    worker.reset();
    newest.reset();
    decoder.reset();
}

std::optional<VelaFrameData> ViewReceiver::Decode(const Frame& frame) {
    const std::string& data = frame.data;
    VelaMediaFrameFormat format = frame.format;
    auto last = std::exchange(lastId, frame.id);
    // Numbers wrap round to 0 after ids - 1, which is no gap. Once set, the flag stays until a key
    // frame clears it; frames without a number do not set it.
    broken = broken || (frame.id && last && *frame.id != (*last + 1) % ChunkLayout::ids);
    auto ofFormat = codecs | std::views::filter([format](const CodecRow& row) { return row.Has(format); });
    if (ofFormat.empty()) return {};
    // A still is complete in itself, so gaps do not matter to it.
    if (ofFormat.front().stills) return VelaJPEGCore::Decode(data);
    if (data.size() <= sizeBytes) return {};
    // With a header, the last four bytes are split off: 104 bytes give 100 for the codec and 4 for
    // the size.
    std::string_view coded(data.data(), data.size() - (HasHeader(format) ? sizeBytes : 0)), size(data);
    size.remove_prefix(coded.size());

    // Several codecs can share a format, so the bytes themselves decide which one begins here.
    auto begun = std::ranges::find_if(ofFormat, [coded](const CodecRow& row) { return row.begins(coded); });
    if (begun != ofFormat.end()) {
        // A key frame of the same codec keeps the decoder, and only another codec replaces it.
        if (!decoder || decoder->Kind() != begun->codec) decoder.emplace(begun->codec, threads, hardware);
        codedSize = size;
        broken = false;
    }
    // Every frame names the size of the key frame on which it is based: a frame with another size does not belong to
    // this stream.
    if (broken || size != codedSize || !decoder || !RowOf(decoder->Kind()).Has(format)) return {};
    return decoder->Decode(coded);
}

} // namespace lumora
