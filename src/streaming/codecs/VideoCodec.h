#pragma once

#include "streaming/codecs/LiveViewCodec.h"
#include "streaming/codecs/VelaFrameData.h"

#include <optional>
#include <string>

namespace lumora {

/// The settings with which an encoder is opened; a change of any value needs a new encoder.
struct VideoEncoderSettings {
    LiveViewCodec kind = LiveViewCodec::VP8;
    glm::ivec2 size{0};
    VelaChromaSubsampling subsampling = VelaChromaSubsampling::Subsampling420;
    int framesPerSecond = 20;
    /// Bits a second.
    int bitrate = 0;
    /// The number of frames from one key frame to the next.
    int maxKeyframeInterval = 30;
    /// From 0, the best picture, to 16, the quickest.
    int motionEstimationLevel = 8;
    int threadCount = 2;
    /// On: uses the machine's video hardware if it supports this kind; otherwise the log says so.
    bool useHardwareAcceleration = false;
    bool operator==(const VideoEncoderSettings&) const = default;
};

/// Encodes pictures as VP8, VP9 or AV1, each frame at once. Throws std::runtime_error on failure.
class VideoEncoder {
public:
    explicit VideoEncoder(const VideoEncoderSettings& settings);
    const VideoEncoderSettings& Settings() const { return settings; }
    /// Returns at most one frame; empty when the codec leaves the picture out.
    std::string Encode(const VelaFrameData& picture);

private:
    bool OpenHardware();
    bool Open(const char* name);
    MediaPtr<AVFrame> ToFrame(const VelaFrameData& picture) const;

    VideoEncoderSettings settings;
    MediaPtr<AVCodecContext> codec;
    std::optional<std::chrono::steady_clock::time_point> start;
    int64_t lastTime = -1;
};

/// Decodes such frames. They come from another device, and may contain anything.
class VideoDecoder {
public:
    VideoDecoder(LiveViewCodec kind, int threadCount, bool useHardwareAcceleration);
    LiveViewCodec Kind() const { return kind; }
    /// Empty when the frame is damaged, or not meant to be shown.
    std::optional<VelaFrameData> Decode(std::string_view frame);

    /// A larger picture is refused.
    static constexpr int largestSide = 4096;

private:
    /// Returns the newest picture that the codec has finished.
    MediaPtr<AVFrame> TakeIn(std::string_view frame);

    LiveViewCodec kind;
    int threadCount;
    bool useHardwareAcceleration;
    MediaPtr<AVCodecContext> codec;
};

} // namespace lumora
