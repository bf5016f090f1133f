#include "engine/sound/SoundConverter.h"

#include <algorithm>
#include <cmath>

extern "C" {
#include <libavutil/channel_layout.h>
#include <libswresample/swresample.h>
}

namespace lumora {

SoundConverter::SoundConverter(Format from, Format to) : from(from), to(to) {
    AVChannelLayout layouts[2];
    av_channel_layout_default(&layouts[0], from.channels);
    av_channel_layout_default(&layouts[1], to.channels);
    SwrContext* made = nullptr;
    int answer = swr_alloc_set_opts2(&made, &layouts[1], AV_SAMPLE_FMT_FLT, to.sampleRate, &layouts[0],
                                     AV_SAMPLE_FMT_FLT, from.sampleRate, 0, nullptr);
    resampler.reset(made);
    CheckMedia(answer);
    // A single channel must sound as loud as two. The library would keep the energy instead, which is too loud.
    if (from.channels != to.channels && std::max(from.channels, to.channels) == 2) {
        std::array<double, 2> weights;
        weights.fill(1.0 / from.channels);
        CheckMedia(swr_set_matrix(made, weights.data(), from.channels));
    }
    CheckMedia(swr_init(made));
}

std::vector<float> SoundConverter::Convert(std::span<const float> samples) {
    if (from == to) return {samples.begin(), samples.end()};
    int given = int(samples.size()) / from.channels, room = CheckMedia(swr_get_out_samples(resampler.get(), given));
    std::vector<float> converted(size_t(room) * to.channels);
    auto* into = reinterpret_cast<uint8_t*>(converted.data());
    auto* bytes = reinterpret_cast<const uint8_t*>(samples.data());
    int made = CheckMedia(swr_convert(resampler.get(), &into, room, &bytes, given));
    converted.resize(size_t(made) * to.channels);
    return converted;
}

std::string ToPCM16(std::span<const float> samples) {
    std::string bytes;
    bytes.reserve(samples.size() * 2);
    for (float sample : samples) {
        int number = std::isnan(sample) ? 0 : int(std::clamp(sample, -1.0f, 1.0f) * 32767);
        bytes += char(number);
        bytes += char(number >> 8);
    }
    return bytes;
}

std::vector<float> FromPCM16(std::string_view bytes) {
    std::vector<float> samples(bytes.size() / 2);
    for (size_t i = 0; i < samples.size(); i++)
        samples[i] = float(int16_t(uint8_t(bytes[2 * i]) | uint8_t(bytes[2 * i + 1]) << 8)) / 32768;
    return samples;
}

} // namespace lumora
