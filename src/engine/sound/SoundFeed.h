#pragma once

#include <span>

namespace lumora {

/// Sound that is made while it plays, such as a file that is being decoded or the track of a film. The mixer asks for
/// it on its own thread.
class SoundFeed {
public:
    static constexpr int sampleRate = 48000;
    enum class Layout { Mono, Stereo, AmbiX };

    virtual ~SoundFeed() = default;
    /// AmbiX is of the first order, which has four channels.
    virtual Layout GetLayout() const = 0;
    /// Fills in the next frames with their channels side by side, and returns how many there were. Never waits: the
    /// mixer fills missing frames with silence.
    virtual size_t Read(std::span<float> samples) = 0;
};

} // namespace lumora
