/*
 * Calculates picture sizes, bitrates and sample rates for the streams, and lists FFmpeg's codecs.
 * The functions keep no state; the bitrates differ only in the two factors they pass to one
 * formula.
 */
#include "streaming/codecs/VelaMediaCore.h"

#include <cmath>

extern "C" {
#include <libavcodec/avcodec.h>
}

namespace lumora {

glm::ivec2 VelaMediaCore::MatchPadSize(glm::vec2 size) {
    // The first case must come first: 1080 is a multiple of 8 but not of 16, so 1920 by 1080 stays
    // whole.
    int step = size.x == 1920 || size.y == 1080   ? 8
               : size.x > 2048 || size.y > 2048   ? 64
               : size.x <= 1920 && size.y <= 1080 ? 16
                                                  : 32;
    // Rounds down, but to no less than one block: 1000 by 700 becomes 992 by 688.
    return glm::max(glm::ivec2(size / float(step)), 1) * step;
}

/// Computed in single precision at every step, so that all stations get the same bitrate.
static int Bitrate(float least, float more, int width, int height, int framesPerSecond, float quality) {
    // Multiplied in 64 bits, because 7680 * 4320 * 120 exceeds an int.
    float pixels = float(int64_t(width) * height * framesPerSecond);
    // The factors are bytes a pixel. VP8 at 1280 by 720, 30 frames and quality 0.5 gets 0.015 *
    // 27648000 * 8, about 3.3 million.
    float bits = (least + more * glm::clamp(quality, 0.0f, 1.0f)) * pixels * 8;
    // Results that are too small, too large for an int, or not a number all become 100.
    return bits >= 101 && bits < 2e9f ? int(bits) : 100;
}

int VelaMediaCore::GetVPXBitrate(int width, int height, int framesPerSecond, float quality,
                                 VelaMediaVPXVersion version) {
    if (version == VelaMediaVPXVersion::VP9) return GetAVCBitrate(width, height, framesPerSecond, quality);
    return Bitrate(0.005f, 0.02f, width, height, framesPerSecond, quality);
}

int VelaMediaCore::GetAV1Bitrate(int width, int height, int framesPerSecond, float quality) {
    return Bitrate(0.0025f, 0.0075f, width, height, framesPerSecond, quality);
}

int VelaMediaCore::GetAVCBitrate(int width, int height, int framesPerSecond, float quality) {
    return Bitrate(0.004f, 0.016f, width, height, framesPerSecond, quality);
}

int VelaMediaCore::GetClosestVelaMediaAudioSampleRate(int rate) {
    int closest = 8000;
    // Ascending order and the strict comparison settle ties: 20000 stays with 16000.
    for (int known : {16000, 24000, 48000})
        if (std::abs(known - rate) < std::abs(closest - rate)) closest = known;
    return closest;
}

std::string VelaMediaCore::GetMediaCodecList() {
    std::string list;
    // Null starts FFmpeg's iteration, which keeps its position here.
    void* next = nullptr;
    while (const AVCodec* codec = av_codec_iterate(&next))
        for (AVCodecID kind : {AV_CODEC_ID_VP8, AV_CODEC_ID_VP9, AV_CODEC_ID_AV1, AV_CODEC_ID_H264, AV_CODEC_ID_OPUS})
            if (codec->id == kind)
                list += fmt::format("{}{} | {}\n", codec->name, av_codec_is_encoder(codec) ? " (encoder)" : "",
                                    codec->capabilities & AV_CODEC_CAP_HARDWARE ? "Hardware" : "Software");
    return list;
}

} // namespace lumora
