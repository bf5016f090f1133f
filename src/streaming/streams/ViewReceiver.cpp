#include "streaming/streams/ViewReceiver.h"

#include "engine/base/Gzip.h"
#include "streaming/codecs/KeyFrames.h"

namespace lumora {

using Format = VelaMediaFrameFormat;

/// Where the size of the picture follows the codec's own bytes.
static constexpr size_t sizeBytes = 4;

void ViewReceiver::Take(Frame frame) {
    if (!worker) {
        threads = threadCount;
        hardware = tryHardwareAcceleration;
        auto decode = [this](Frame received) -> std::optional<Shown> {
            if (received.gzipped) received.data = Gunzip(received.data, ChunkLayout::Video().longest);
            std::optional<VelaFrameData> picture = Decode(received.data, received.format);
            if (!picture) return {};
            return Shown{std::move(*picture), std::move(received.note)};
        };
        worker.emplace(CodecWorker<Frame, Shown>::Takes::All, std::move(decode),
                       [this](const Shown& shown) { show(shown.picture, shown.note); });
    }
    worker->Put(std::move(frame));
}

void ViewReceiver::Stop() {
    worker.reset();
    decoder.reset();
}

std::optional<VideoKind> ViewReceiver::Begins(std::string_view data, Format format) {
    if (format == Format::AV1 || format == Format::VelaAV1)
        return VelaAOMCore::IsFirstOBUSequenceHeader(data) ? std::optional(VideoKind::AV1) : std::nullopt;
    if (VelaVPXCore::IsVP8Keyframe(data)) return VideoKind::VP8;
    if (VelaVPXCore::IsVP9Keyframe(data)) return VideoKind::VP9;
    return {};
}

std::optional<VelaFrameData> ViewReceiver::Decode(const std::string& data, Format format) {
    if (format == Format::MJPEG || format == Format::VelaMJPEG) return VelaJPEGCore::Decode(data);
    bool known =
        format == Format::VPX || format == Format::VelaVPX || format == Format::AV1 || format == Format::VelaAV1;
    bool sized = format == Format::VelaVPX || format == Format::VelaAV1;
    if (!known || data.size() <= sizeBytes) return {};
    std::string_view coded(data.data(), data.size() - (sized ? sizeBytes : 0)), size(data);
    size.remove_prefix(coded.size());

    if (std::optional<VideoKind> kind = Begins(coded, format)) {
        if (!decoder || decoder->Kind() != *kind) decoder.emplace(*kind, threads, hardware);
        codedSize = size;
    }
    // All frames tell the size of the one that they build on: another one is no part of this stream.
    if (size != codedSize) return {};
    bool isAv1 = format == Format::AV1 || format == Format::VelaAV1;
    bool fits = decoder && (decoder->Kind() == VideoKind::AV1) == isAv1;
    return fits ? decoder->Decode(coded) : std::nullopt;
}

} // namespace lumora
