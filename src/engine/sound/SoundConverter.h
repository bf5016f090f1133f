#pragma once

#include "engine/sound/MediaInput.h"

#include <span>
#include <string>
#include <vector>

namespace lumora {

/// Turns sound of one rate and number of channels into another, piece after piece without a seam. The channels stand
/// side by side.
class SoundConverter {
public:
    struct Format {
        int sampleRate = 48000, channels = 2;
        bool operator==(const Format&) const = default;
    };
    /// Throws std::runtime_error for a format that makes no sense.
    SoundConverter(Format from, Format to);
    const Format& From() const { return from; }
    const Format& To() const { return to; }
    std::vector<float> Convert(std::span<const float> samples);

private:
    Format from, to;
    MediaPtr<SwrContext> resampler;
};

/// Samples as they travel uncompressed: two bytes each, the lower one first.
std::string ToPCM16(std::span<const float> samples);
/// An odd byte at the end is left out.
std::vector<float> FromPCM16(std::string_view bytes);

} // namespace lumora
