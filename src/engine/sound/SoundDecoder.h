#pragma once

#include "engine/sound/MediaInput.h"
#include "engine/sound/SoundFeed.h"

#include <optional>
#include <vector>

namespace lumora {

/// Turns the packets of a sound track into samples as a SoundFeed gives them. Throws like MediaInput.
class SoundDecoder {
public:
    /// Samples with their channels side by side, and the second at which they begin, where the track tells it.
    struct Block {
        std::vector<float> samples;
        std::optional<double> start;
    };

    /// AmbiX is given only by a track of four channels or more: any other gives stereo then.
    SoundDecoder(const MediaInput& input, const AVStream& track, SoundFeed::Layout wanted);
    SoundFeed::Layout GetLayout() const { return layout; }
    int Channels() const;

    /// A damaged packet gives nothing. Null, at the end of the track, gives what was held back.
    Block Decode(const AVPacket* packet);
    /// After a seek, and to go on after the end.
    void Reset();

private:
    void PrepareResampler();
    void Resample(const AVFrame* from, Block& block);

    MediaPtr<AVCodecContext> codec;
    MediaPtr<AVFrame> frame;
    MediaPtr<SwrContext> resampler;
    /// Rate, channels and format for which the resampler was made: a stream may change them.
    std::array<int, 3> resampled{};
    SoundFeed::Layout layout;
    double startTime;
};

} // namespace lumora
