#include "engine/video/FilmSound.h"

namespace lumora {

static int64_t SoundFrameAt(double time) { return std::llround(std::clamp(time, -1e9, 1e9) * SoundFeed::sampleRate); }

size_t FilmSound::Read(std::span<float> into) {
    std::lock_guard lock(mutex);
    double end = std::min(limit, double(EndFrame()));
    size_t frames = 0;
    for (; (frames + 1) * channels <= into.size() && position < end; frames++, position += rate) {
        int64_t index = int64_t(position) - first;
        for (int channel = 0; channel < channels; channel++)
            into[frames * channels + channel] = index < 0 ? 0 : samples[index * channels + channel];
    }
    DropPassed();
    return frames;
}

void FilmSound::Add(const SoundDecoder::Block& block, double lapStart) {
    // Time stamps are rounded, to milliseconds in some containers. A gap of minutes means that they are broken.
    constexpr int64_t tolerance = sampleRate / 50, longestGap = 60 * sampleRate;
    if (block.samples.empty()) return;
    std::lock_guard lock(mutex);
    int64_t gap = block.start ? SoundFrameAt(*block.start + lapStart) - EndFrame() : 0;
    if (!std::exchange(beginsAnew, false) && std::abs(gap) < tolerance) gap = 0;
    if (gap > 0 && samples.empty())
        first += gap;
    else if (gap > 0 && gap < longestGap)
        samples.resize(samples.size() + gap * channels);
    size_t overlap = std::min(block.samples.size(), size_t(std::max<int64_t>(-gap, 0)) * channels);
    samples.insert(samples.end(), block.samples.begin() + overlap, block.samples.end());
    DropPassed();
}

void FilmSound::EndLap(double time) {
    std::lock_guard lock(mutex);
    int64_t end = SoundFrameAt(time);
    // A sound track that is much shorter than its film simply ends early.
    if (end - EndFrame() < sampleRate) samples.resize(std::max<int64_t>(end - first, 0) * channels);
    beginsAnew = true;
}

void FilmSound::Restart(double time) {
    std::lock_guard lock(mutex);
    samples.clear();
    position = limit = double(first = SoundFrameAt(time));
    beginsAnew = true;
}

void FilmSound::SkipTo(double time) {
    std::lock_guard lock(mutex);
    position = std::max(position, double(SoundFrameAt(time)));
    DropPassed();
}

void FilmSound::Allow(double newRate, double until) {
    std::lock_guard lock(mutex);
    rate = newRate;
    limit = double(SoundFrameAt(until));
}

void FilmSound::DropPassed() {
    int64_t passed = std::clamp(int64_t(position), first, EndFrame()) - first;
    samples.erase(samples.begin(), samples.begin() + passed * channels);
    first += passed;
}

double FilmSound::Position() const {
    std::lock_guard lock(mutex);
    return position / sampleRate;
}

double FilmSound::End() const {
    std::lock_guard lock(mutex);
    return double(EndFrame()) / sampleRate;
}

bool FilmSound::IsDry() const {
    std::lock_guard lock(mutex);
    return position >= std::min(limit, double(EndFrame()));
}

} // namespace lumora
