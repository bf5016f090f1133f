#pragma once

#include "engine/base/Files.h"
#include "engine/sound/SoundMixer.h"
#include "support/TestWorld.h"

#include <complex>
#include <numbers>

namespace lumora {

/// A WAV file of several tones in a row, each of this length and at half of the full volume.
inline std::string Tones(std::initializer_list<int> pitches, double seconds) {
    constexpr uint32_t rate = SoundFeed::sampleRate;
    std::string bytes;
    auto add = [&](auto... numbers) { (bytes.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...); };
    auto each = uint32_t(seconds * rate), size = uint32_t(2 * each * pitches.size());
    bytes += "RIFF";
    add(size + 36);
    bytes += "WAVEfmt ";
    add(16u, uint16_t(1), uint16_t(1), rate, 2 * rate, uint16_t(2), uint16_t(16));
    bytes += "data";
    add(size);
    for (int pitch : pitches)
        for (uint32_t i = 0; i < each; i++) add(int16_t(16384 * std::sin(2 * std::numbers::pi * pitch * i / rate)));
    return bytes;
}

/// The loudness of a pitch in the first two channels of a sound; 1: as loud as Tones makes it.
inline glm::vec2 Strength(int pitch, std::span<const float> samples, int channels = 2,
                          int rate = SoundFeed::sampleRate) {
    std::complex<double> sums[2];
    size_t each = size_t(channels), frames = samples.size() / each;
    if (frames == 0) return glm::vec2(0); // nothing was ever played
    for (size_t i = 0; i < frames * each; i++)
        if (i % each < 2)
            sums[i % each] +=
                std::polar(1.0, 2 * std::numbers::pi * pitch * double(i / each) / rate) * double(samples[i]);
    return glm::vec2(std::abs(sums[0]), std::abs(sums[1])) * 4.0f / float(frames);
}

/// Listens to the final mix.
class Ears {
public:
    explicit Ears(TestWorld& world) : world(world) {}

    /// The loudness of a pitch in the left and the right channel during the next tenth of a second; 1: as loud as Tones
    /// makes it.
    glm::vec2 Hear(int pitch) {
        constexpr size_t frames = SoundFeed::sampleRate / 10;
        world.Run(0.05);
        heard.clear();
        for (int step = 0; step < 10 && heard.size() < 2 * frames; step++) world.Step();
        return Strength(pitch, std::span(heard).first(std::min(heard.size(), 2 * frames)));
    }
    float Loudness(int pitch) {
        glm::vec2 ears = Hear(pitch);
        return std::max(ears.x, ears.y);
    }
    /// Waits in real time, because a decoder needs it.
    bool ComesToHear(int pitch) {
        return world.StepUntil([&] { return Loudness(pitch) > 0.02f; }, 5000);
    }

    /// Samples of the left and the right channel in turn.
    std::vector<float> heard;

private:
    TestWorld& world;
    Subscription tap = SoundMixer::onMixed.Add([this](auto mix) { heard.insert(heard.end(), mix.begin(), mix.end()); });
};

} // namespace lumora
