#pragma once

#include "engine/base/Maths.h"

#include <string>

namespace lumora {

enum class VelaMediaVPXVersion { VP8 = 8, VP9 = 9 };

/// Rules that the streams of pictures and sound share.
class VelaMediaCore {
public:
    /// The nearest size that can be sent: codecs and graphics cards need whole blocks.
    static glm::ivec2 MatchPadSize(glm::vec2 size);

    /// Bits a second, for a quality from 0 to 1.
    static int GetVPXBitrate(int width, int height, int framesPerSecond, float quality, VelaMediaVPXVersion version);
    static int GetAV1Bitrate(int width, int height, int framesPerSecond, float quality);
    static int GetAVCBitrate(int width, int height, int framesPerSecond, float quality);

    /// The nearest of 8000, 16000, 24000 and 48000 samples a second; between two, the lower one.
    static int GetClosestVelaMediaAudioSampleRate(int rate);

    /// The codecs of this machine that may take part, a line each, and whether they use its hardware.
    static std::string GetMediaCodecList();
};

} // namespace lumora
