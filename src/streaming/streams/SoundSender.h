#pragma once

#include "engine/sound/OpusCodec.h"
#include "engine/sound/SoundConverter.h"
#include "streaming/codecs/CodecWorker.h"
#include "streaming/streams/ViewSender.h"

namespace lumora {

/// What a packet of a sound stream is. The number travels with each chunk of those whose name begins with "Vela"; the
/// others are for programs that know what they get.
enum class VelaMediaAudioFormat : uint8_t { PCM16 = 10, VelaPCM16 = 11, OPUS16 = 20, VelaOPUS16 = 21 };

/// Its chunks tell what they are, so that any decoder can take them.
inline bool HasHeader(VelaMediaAudioFormat format) {
    return format == VelaMediaAudioFormat::VelaPCM16 || format == VelaMediaAudioFormat::VelaOPUS16;
}

/// How sound is sent. All may change while it is.
struct SoundSettings : SettingsClass {
    using SettingsClass::SettingsClass;

    SETTING(VelaMediaAudioFormat, outputFormat, VelaMediaAudioFormat::VelaOPUS16, "how it is encoded");
    SETTING(VelaZipProcessMode, gZipMode, VelaZipProcessMode::HighPerformance,
            "packs packets once more, where that may help");
    SETTING(float, streamFPS, 20, "packets a second");
    SETTING(bool, outputAsChunks, true, "off: a packet leaves in one piece");
    SETTING(int, outputChunkSize, int(ChunkLayout::datagramSize), "bytes");
};

/// Turns sound into the chunks of one stream, beside the frame: for what is heard and for microphones alike.
class SoundSender {
public:
    using Format = SoundConverter::Format;
    /// A chunk, or a whole packet of a format without a header.
    using Give = std::function<void(const std::string&, VelaMediaAudioFormat)>;

    SoundSender(const ChunkLayout& layout, Give give) : layout(layout), give(std::move(give)) {}
    ~SoundSender() { Stop(); }

    /// What was heard since the last call, its channels side by side.
    void Put(std::span<const float> samples, Format from);
    /// Once a frame: sends what has gathered when it is time. One or two channels, and a rate that Opus knows.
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

    // The worker's.
    uint16_t packetId = 0;
    std::optional<SoundConverter> converter;
    std::optional<OpusEncoder> encoder;

    std::optional<CodecWorker<Job, Result>> worker;
};

} // namespace lumora
