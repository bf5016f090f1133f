#pragma once

#include "engine/sound/MediaInput.h"

#include <span>
#include <string>
#include <vector>

namespace lumora {

/// Turns speech and other sound into Opus packets of 20 milliseconds. Throws std::runtime_error on failure.
class OpusEncoder {
public:
    /// 8000, 12000, 16000, 24000 or 48000 samples a second, in 1 or 2 channels.
    OpusEncoder(int sampleRate, int channels);
    int SampleRate() const { return sampleRate; }
    int Channels() const { return channels; }
    /// The channels stand side by side. Samples that don't fill a whole packet wait for the next call.
    std::vector<std::string> Encode(std::span<const float> samples);

private:
    int sampleRate, channels;
    MediaPtr<AVCodecContext> codec;
    std::vector<float> waiting;
};

/// Turns Opus packets into sound again: always 48000 samples a second, with the channels side by side.
class OpusDecoder {
public:
    explicit OpusDecoder(int channels);
    int Channels() const { return channels; }
    /// Empty when the packet is damaged.
    std::vector<float> Decode(std::string_view packet);

private:
    int channels;
    MediaPtr<AVCodecContext> codec;
};

} // namespace lumora
