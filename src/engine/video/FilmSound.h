#pragma once

#include "engine/sound/SoundDecoder.h"

#include <deque>
#include <limits>
#include <mutex>

namespace lumora {

/// The next samples of a film, placed by their times: gaps between two blocks are filled with silence, and overlaps are
/// dropped. Times are those of the film's clock, which counts on from lap to lap. Any thread.
class FilmSound : public SoundFeed {
public:
    FilmSound(Layout layout, int channels) : layout(layout), channels(channels) {}
    Layout GetLayout() const override { return layout; }
    size_t Read(std::span<float> into) override;

    /// `lapStart` is added to the block's own time.
    void Add(const SoundDecoder::Block& block, double lapStart);
    /// Cuts or fills the samples up to this time, so that the next lap follows without a gap.
    void EndLap(double time);
    /// Forgets all samples, and drops later ones that lie before this time.
    void Restart(double time);
    /// Drops the samples before this time. Never goes back.
    void SkipTo(double time);
    /// Sets how fast the sound is read, and up to which time.
    void Allow(double newRate, double until);

    /// The time of the next sample that is read, and the time at which the samples end.
    double Position() const;
    double End() const;
    /// Whether nothing can be read now.
    bool IsDry() const;

private:
    int64_t EndFrame() const { return first + int64_t(samples.size()) / channels; }
    void DropPassed();

    const Layout layout;
    const int channels;
    mutable std::mutex mutex;
    std::deque<float> samples;
    /// Counted in frames of samples.
    int64_t first = 0;
    double position = 0, limit = 0, rate = 1;
    /// The next block begins exactly at its own time. Later blocks follow it without a gap unless they are far off.
    bool beginsAnew = true;
};

} // namespace lumora
