#pragma once

#include "engine/sound/SoundDecoder.h"

#include <deque>
#include <limits>
#include <mutex>

namespace lumora {

/// The samples of a film that lie ahead, each at its time: what is missing between two blocks is silence, and what
/// overlaps is dropped. Times are the film's clock, which counts on from lap to lap. Any thread.
class FilmSound : public SoundFeed {
public:
    FilmSound(Layout layout, int channels) : layout(layout), channels(channels) {}
    Layout GetLayout() const override { return layout; }
    size_t Read(std::span<float> into) override;

    /// `lapStart` is added to the block's own time.
    void Add(const SoundDecoder::Block& block, double lapStart);
    /// Cuts or fills up to there, so that the next lap follows without a gap.
    void EndLap(double time);
    /// Forgets all; what comes before this time is dropped.
    void Restart(double time);
    /// Only forward.
    void SkipTo(double time);
    /// How fast it is read, and up to where.
    void Allow(double newRate, double until);

    /// What is read next, and how far the samples reach.
    double Position() const;
    double End() const;
    /// Nothing can be read now.
    bool IsDry() const;

private:
    int64_t EndFrame() const { return first + int64_t(samples.size()) / channels; }
    void DropPassed();

    const Layout layout;
    const int channels;
    mutable std::mutex mutex;
    std::deque<float> samples;
    /// In frames of samples.
    int64_t first = 0;
    double position = 0, limit = 0, rate = 1;
    /// The next block begins exactly at its own time; later ones follow it unless they are far off.
    bool beginsAnew = true;
};

} // namespace lumora
