#pragma once

#include "engine/scene/Component.h"
#include "engine/sound/OpusCodec.h"
#include "engine/sound/SoundConverter.h"
#include "engine/sound/SoundSource.h"
#include "streaming/codecs/CodecWorker.h"
#include "streaming/streams/SoundSender.h"
#include "streaming/transport/ChunkReader.h"

namespace lumora {

/// Plays the sound that an AudioEncoder or a MicEncoder streams, through the source on its object.
class AudioDecoder : public Component {
public:
    /// The label of the stream to play; read before the first datagram.
    uint16_t label = ChunkLayout::Sound().label;
    /// From 0 to 1.
    void SetVolume(float volume);

    /// Takes every datagram that arrives, and keeps those of its own stream.
    void ProcessData(std::string_view datagram);
    /// Takes a packet without a header, in the format of the last packet that had one.
    void ProcessRaw(std::string_view packet, VelaMediaAudioFormat format);

    /// The decoded sound: 48000 samples a second, left and right side by side.
    Event<std::span<const float>> onPCMFloatReadyEvent;

    void OnEnable() override;
    void OnDisable() override;

private:
    struct Packet {
        std::string data;
        VelaMediaAudioFormat format;
        /// The packet begins with its rate and channels.
        bool hasHeader = false;
        bool gzipped = false;
    };
    /// On the worker's thread.
    std::optional<std::vector<float>> Decode(Packet packet);
    void Put(Packet packet);

    /// Sound that waits to be played.
    class Queue;
    std::shared_ptr<Queue> queue;
    float volume = 1;
    std::optional<ChunkReader> chunks;

    // Used only by the worker.
    SoundConverter::Format format{24000, 1};
    std::optional<OpusDecoder> decoder;
    std::optional<SoundConverter> converter;

    std::optional<CodecWorker<Packet, std::vector<float>>> worker;
};

} // namespace lumora
