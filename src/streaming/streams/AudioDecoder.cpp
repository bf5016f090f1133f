/*
 * Turns sound packets from the network into samples for a SoundSource. Datagrams are joined into
 * packets, which a worker decodes and converts before they enter a queue that the sound output
 * reads. ProcessRaw skips the joining and takes whole packets. Packets are accepted only while the
 * component is enabled, since OnEnable creates the queue and OnDisable tears down the worker and
 * the decoders.
 */
#include "streaming/streams/AudioDecoder.h"

#include "engine/base/ByteReader.h"
#include "engine/base/Gzip.h"
#include "engine/scene/Object.h"
#include "streaming/codecs/VelaOPUSCore.h"

#include <deque>
#include <mutex>

namespace lumora {

/// Holds sound for a tenth of a second, since packets arrive at irregular times and the sound card asks at regular
/// ones.
class AudioDecoder::Queue : public SoundFeed {
public:
    Layout GetLayout() const override { return Layout::Stereo; }

    // Past three tenths of a second only the newest tenth is kept, which brings the delay back to
    // its normal length in one step.
    void Put(std::span<const float> more) {
        std::lock_guard lock(mutex);
        samples.insert(samples.end(), more.begin(), more.end());
        // Sound that came late, or too fast, is dropped, so that the delay does not stay.
        if (samples.size() > most) samples.erase(samples.begin(), samples.end() - enough);
    }

    size_t Read(std::span<float> into) override {
        std::lock_guard lock(mutex);
        // After a gap nothing is played until a tenth of a second has gathered again, so that one
        // late packet does not cause a series of short breaks.
        if (!flows && samples.size() < enough) return 0;
        size_t count = std::min(into.size(), samples.size());
        std::copy_n(samples.begin(), count, into.begin());
        samples.erase(samples.begin(), samples.begin() + std::ptrdiff_t(count));
        // Coming up short ends the flow: if 1024 floats are asked for and 600 are there, 300
        // stereo frames are returned and the next read waits.
        flows = count == into.size();
        return count / 2;
    }

private:
    // Counted in floats, two for each stereo frame. At a sampleRate of 48000, enough would be 9600
    // and most 28800.
    static constexpr std::ptrdiff_t second = 2 * sampleRate;
    static constexpr size_t enough = second / 10, most = second * 3 / 10;
    std::mutex mutex;
    std::deque<float> samples;
    bool flows = false;
};

void AudioDecoder::OnEnable() {
    // A new queue each time, so that sound left from before the pause is not played.
    queue = std::make_shared<Queue>();
    auto& source = GetObject().GetOrAdd<SoundSource>();
    source.SetFeed(queue);
    source.SetVolume(volume);
    source.Play();
}

void AudioDecoder::SetVolume(float newVolume) {
    volume = std::clamp(newVolume, 0.0f, 1.0f);
    if (auto* source = GetObject().Get<SoundSource>()) source->SetVolume(volume);
}

void AudioDecoder::ProcessData(std::string_view datagram) {
    if (!ActiveAndEnabled()) return;
    if (!chunks) {
        // Built with the first datagram, so the label has to be set before that; later changes do
        // not reach the reader.
        ChunkLayout layout = ChunkLayout::Sound();
        layout.label = label;
        chunks.emplace(layout);
    }
    if (std::optional<ChunkReader::Frame> packet = chunks->Read(datagram))
        Put({std::move(packet->data), VelaMediaAudioFormat(packet->fields[1]), true, packet->fields[0] == 1});
}

void AudioDecoder::ProcessRaw(std::string_view packet, VelaMediaAudioFormat rawFormat) {
    if (ActiveAndEnabled()) Put({std::string(packet), rawFormat});
}

void AudioDecoder::Put(Packet packet) {
    // Created on demand, also after OnDisable has removed it. Opus packets build on the decoder's
    // state from earlier ones, so they have to pass through one decoder in order.
    if (!worker)
        worker.emplace(
            CodecWorker<Packet, std::vector<float>>::Takes::All,
            [this](Packet waiting) { return Decode(std::move(waiting)); },
            [this](const std::vector<float>& samples) {
                queue->Put(samples);
                onPCMFloatReadyEvent(samples);
            });
    worker->Put(std::move(packet));
}

std::optional<std::vector<float>> AudioDecoder::Decode(Packet packet) {
    using enum VelaMediaAudioFormat;
    // Has to come before the view below is taken, since it replaces the data that the view points
    // to. The limit keeps a small packet from unpacking to any size.
    if (packet.gzipped) packet.data = Gunzip(packet.data, ChunkLayout::Sound().longest);
    std::string_view data = packet.data;
    if (packet.hasHeader) {
        ByteReader head(data);
        SoundConverter::Format told{int(head.U32()), int(head.U32())};
        bool makesSense =
            told.sampleRate >= 8000 && told.sampleRate <= 48000 && told.channels >= 1 && told.channels <= 2;
        // Leaves before the format is stored, so a bad header does not disturb the last good one,
        // which packets without a header rely on.
        if (!makesSense) return {};
        format = told;
        data = head.Raw(head.Left());
    }
    bool opus = packet.format == VelaOPUS16 || packet.format == OPUS16;
    if (!opus && packet.format != VelaPCM16 && packet.format != PCM16) return {};

    std::vector<float> samples;
    if (opus) {
        if (!decoder || decoder->Channels() != format.channels) {
            decoder.reset();
            decoder.emplace(format.channels);
            VelaLogging::Log(
                fmt::format("VelaOPUS_COMMON(decoder): True | {} | {}", format.sampleRate, format.channels),
                "VelaOPUSCore");
        }
        std::optional<std::vector<std::string_view>> row = std::vector{data};
        // This format holds several Opus parts in one packet, the other a single one. If the split
        // fails, no samples result.
        if (packet.format == VelaOPUS16) row = VelaOPUSCore::DecodeMultipleByteArrays(data);
        for (std::string_view part : row.value_or(std::vector<std::string_view>()))
            if (!part.empty()) std::ranges::copy(decoder->Decode(part), std::back_inserter(samples));
    } else {
        samples = FromPCM16(data);
    }
    // Opus is decoded at the feed's own rate, whatever the header says; only PCM is converted from
    // the rate it was told. The converter is kept until the source format changes.
    SoundConverter::Format from{opus ? SoundFeed::sampleRate : format.sampleRate, format.channels}, to;
    if (!converter || converter->From() != from) {
        converter.reset();
        converter.emplace(from, to);
    }
    return converter->Convert(samples);
}

void AudioDecoder::OnDisable() {
    // The worker goes first, because its work uses the decoder and the converter.
    worker.reset();
    decoder.reset();
    converter.reset();
    if (chunks) chunks->Reset();
    if (auto* source = GetObject().Get<SoundSource>()) source->SetFeed(nullptr);
}

} // namespace lumora
