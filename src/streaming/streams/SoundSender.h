#pragma once

#include "engine/sound/OpusCodec.h"
#include "engine/sound/SoundConverter.h"
#include "streaming/codecs/CodecWorker.h"
#include "streaming/streams/ViewSender.h"

namespace lumora {

/// The format of a packet in a sound stream. Chunks of the formats whose name begins with "Vela" contain this number.
/// The others are for programs that know the format.
enum class VelaMediaAudioFormat : uint8_t { PCM16 = 10, VelaPCM16 = 11, OPUS16 = 20, VelaOPUS16 = 21 };

/// Whether the chunks name their format, so that any decoder can read them.
inline bool HasHeader(VelaMediaAudioFormat format) {
    return format == VelaMediaAudioFormat::VelaPCM16 || format == VelaMediaAudioFormat::VelaOPUS16;
}

/// The settings for sending sound. They may be changed at any time.
struct SoundSettings : SettingsClass {
    using SettingsClass::SettingsClass;

    SETTING(VelaMediaAudioFormat, outputFormat, VelaMediaAudioFormat::VelaOPUS16, "how it is encoded");
    SETTING(VelaZipProcessMode, gZipMode, VelaZipProcessMode::HighPerformance,
            "packs packets once more, where that may help");
    SETTING(float, streamFPS, 20, "packets a second");
    SETTING(bool, outputAsChunks, true, "off: a packet leaves in one piece");
    SETTING(int, outputChunkSize, int(ChunkLayout::datagramSize), "bytes");
};

/// Turns sound into the chunks of a stream, beside the frame: for a device's sound and for microphones alike.
class SoundSender {
public:
    using Format = SoundConverter::Format;
    /// A chunk, or a whole packet of a format without a header.
    using Give = std::function<void(const std::string&, VelaMediaAudioFormat)>;

    SoundSender(const ChunkLayout& layout, Give give) : layout(layout), give(std::move(give)) {}
    ~SoundSender() { Stop(); }

    /// Adds the sound since the last call, with its channels side by side.
    void Put(std::span<const float> samples, Format from);
    /// Call this once a frame: sends the collected sound when it is time. Takes one or two channels, and a rate that
    /// Opus supports.
    void Update(const SoundSettings& settings, Format to);
    void Stop();

private:
    struct Job {
        std::vector<float> samples;
        Format from, to;
        SoundSettings settings;
    };
    struct Result {
        VelaMediaAudioFormat format;
        std::vector<std::string> chunks;
    };
    /// On the worker's thread.
    std::optional<Result> Work(const Job& job);
    std::vector<std::string> Packets(std::span<const float> samples, Format to, bool opus);

    ChunkLayout layout;
    Give give;
    std::vector<float> gathered;
    Format gatheredFormat;
    double nextTime = 0;

    // Used only by the worker.
    uint16_t packetId = 0;
    std::optional<SoundConverter> converter;
    std::optional<OpusEncoder> encoder;

    std::optional<CodecWorker<Job, Result>> worker;
};

} // namespace lumora
