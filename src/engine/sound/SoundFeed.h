#pragma once

#include <span>

namespace lumora {

/// Sound that is made while it plays: a file that is being decoded, the track of a film. The mixer asks on its own
/// thread.
class SoundFeed {
public:
    static constexpr int sampleRate = 48000;
    enum class Layout { Mono, Stereo, AmbiX };

    virtual ~SoundFeed() = default;
    /// AmbiX is of the first order: four channels.
    virtual Layout GetLayout() const = 0;
    /// Fills in the next frames, their channels side by side, and tells how many there were. Never waits: what is
    /// missing is silence.
    virtual size_t Read(std::span<float> samples) = 0;
};

} // namespace lumora
