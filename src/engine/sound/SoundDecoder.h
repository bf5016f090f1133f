#pragma once

#include "engine/sound/MediaInput.h"
#include "engine/sound/SoundFeed.h"

#include <optional>
#include <vector>

namespace lumora {

/// Turns the packets of a sound track into samples as a SoundFeed gives them. Throws like MediaInput.
class SoundDecoder {
public:
    /// Samples with their channels side by side, and the second at which they begin, if the track tells it.
    struct Block {
        std::vector<float> samples;
        std::optional<double> start;
    };

    /// Only a track with four or more channels can give AmbiX; any other gives stereo.
    SoundDecoder(const MediaInput& input, const AVStream& track, SoundFeed::Layout wanted);
    SoundFeed::Layout GetLayout() const { return layout; }
    int Channels() const;

    /// A damaged packet gives an empty block. At the end of the track, pass null to get the samples that were held
    /// back.
    Block Decode(const AVPacket* packet);
    /// Call this after a seek, and to go on after the end.
    void Reset();

private:
    void PrepareResampler();
    void Resample(const AVFrame* from, Block& block);

    MediaPtr<AVCodecContext> codec;
    MediaPtr<AVFrame> frame;
    MediaPtr<SwrContext> resampler;
    /// The rate, channels and format for which the resampler was made: they may change within a stream.
    std::array<int, 3> resampled{};
    SoundFeed::Layout layout;
    double startTime;
};

} // namespace lumora
