/*
 * Samples gather on the caller's side until a packet is due, then go as one job to a worker that
 * converts them, encodes them as Opus or plain 16-bit samples and, for formats with a header, cuts
 * the packet into chunks. The results leave through give. The converter, the encoder and the
 * packet number belong to the worker, so Stop ends the worker before it clears the first two.
 */
#include "streaming/streams/SoundSender.h"

#include "engine/base/ByteWriter.h"
#include "engine/base/Clock.h"
#include "engine/base/Gzip.h"
#include "streaming/codecs/VelaOPUSCore.h"

namespace lumora {

void SoundSender::Put(std::span<const float> samples, Format from) {
    // One job names a single source format for all its samples, so a change of format discards
    // what was gathered in the old one.
    if (from != std::exchange(gatheredFormat, from)) gathered.clear();
    // Sound that nobody has sent for seconds is dropped: it would only come late.
    if (gathered.size() > size_t(2 * from.sampleRate * from.channels)) gathered.clear();
    gathered.insert(gathered.end(), samples.begin(), samples.end());
}

void SoundSender::Update(const SoundSettings& settings, Format to) {
    // The floor of 0.1 keeps a zero or negative rate from giving an endless or negative interval.
    double now = Time::UnscaledNow(), interval = 1 / std::max(settings.streamFPS, 0.1f);
    if (gathered.empty() || now < nextTime) return;
    // Counting from the planned time keeps the average rate although frames come late: at 20 a
    // second, a packet due at 10.00 and sent at 10.01 is followed by one at 10.05. After a pause,
    // the plan lies at most one interval in the past, so there is no burst to catch up.
    nextTime = std::max(nextTime + interval, now - interval);
    if (!worker)
        worker.emplace(
            CodecWorker<Job, Result>::Takes::All, [this](const Job& job) { return Work(job); },
            [this](const Result& result) {
                for (const std::string& chunk : result.chunks) give(chunk, result.format);
            });
    worker->Put({std::exchange(gathered, {}), gatheredFormat, to, settings});
}

void SoundSender::Stop() {
    worker.reset();
    converter.reset();
    encoder.reset();
    gathered.clear();
}

/// Returns several Opus packets, or a single one with plain samples.
std::vector<std::string> SoundSender::Packets(std::span<const float> samples, Format to, bool opus) {
    if (!opus) return {ToPCM16(samples)};
    if (!encoder || encoder->SampleRate() != to.sampleRate || encoder->Channels() != to.channels) {
        encoder.reset();
        encoder.emplace(to.sampleRate, to.channels);
        VelaLogging::Log(fmt::format("VelaOPUS_COMMON(encoder): True | {} | {}", to.sampleRate, to.channels),
                         "VelaOPUSCore");
    }
    return encoder->Encode(samples);
}

std::optional<SoundSender::Result> SoundSender::Work(const Job& job) {
    using enum VelaMediaAudioFormat;
    if (!converter || converter->From() != job.from || converter->To() != job.to) {
        converter.reset();
        converter.emplace(job.from, job.to);
    }
    VelaMediaAudioFormat format = job.settings.outputFormat;
    bool opus = format == OPUS16 || format == VelaOPUS16;
    std::vector<std::string> packets = Packets(converter->Convert(job.samples), job.to, opus);
    // Without encoded sound there is no result, and no packet number is used up.
    if (packets.empty() || packets[0].empty()) return {};
    if (!HasHeader(format)) return Result{format, std::move(packets)};

    ByteWriter head;
    head.U32(uint32_t(job.to.sampleRate));
    head.U32(uint32_t(job.to.channels));
    std::string packet = head.Take() + (opus ? VelaOPUSCore::EncodeMultipleByteArrays(packets) : packets[0]);

    constexpr size_t worthPacking = 1024;
    // The rate and the channel count are packed along with the sound. The first byte of the note
    // given to the writer tells whether that happened, the second names the format.
    bool packed = job.settings.gZipMode != VelaZipProcessMode::None && packet.size() >= worthPacking;
    if (packed) packet = Gzip(packet, 9);
    ChunkWriter writer(layout, job.settings.outputAsChunks ? size_t(std::max(100, job.settings.outputChunkSize))
                                                           : size_t(1) << 30);
    // Each job has a new writer, so the number is carried over in packetId to let packets count on
    // across jobs.
    writer.id = packetId;
    Result result{format, writer.Write(packet, std::string{char(packed), char(format)})};
    packetId = writer.id;
    return result;
}

} // namespace lumora
