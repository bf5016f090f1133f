#pragma once

#include "foundation/edition/SettingsClass.h"
#include "streaming/codecs/CodecWorker.h"
#include "streaming/codecs/VelaJPEGCore.h"
#include "streaming/codecs/VelaYUVCore.h"
#include "streaming/codecs/VideoCodec.h"
#include "streaming/transport/ChunkWriter.h"

namespace lumora {

enum class VelaZipProcessMode { None = 0, LowLatency = 1, HighPerformance = 2 };

/// The settings for sending pictures. They may be changed at any time.
struct ViewSettings : SettingsClass {
    using SettingsClass::SettingsClass;

    SETTING(VelaMediaFrameFormat, outputFormat, VelaMediaFrameFormat::VelaVPX, "how they are encoded");
    SETTING(VelaMediaVPXVersion, vpxVersion, VelaMediaVPXVersion::VP8, "of the formats VPX and VelaVPX");
    SETTING(VelaChromaSubsampling, chromaSubsampling, VelaChromaSubsampling::Subsampling420,
            "how fine their colours are");
    SETTING(float, streamFPS, 20, "pictures a second; 0: none");
    SETTING(int, quality, 40, "from 1 to 100");
    SETTING(int, maxKeyframeInterval, 30, "frames from one that stands by itself to the next");
    SETTING(int, motionEstimationLevel, 8, "from 0, the best picture, to 16, the quickest");
    SETTING(int, mediaThreadCount, 2, "that encode side by side");
    SETTING(bool, tryHardwareAcceleration, false, "the machine's video hardware encodes, where it has some");
    SETTING(VelaMediaCompressionMode, compressionMode, VelaMediaCompressionMode::OptimizeForLatency,
            "of JPEG pictures");
    SETTING(VelaZipProcessMode, gZipMode, VelaZipProcessMode::None, "packs frames once more, where that may help");
    SETTING(bool, ignoreSimilarTexture, true, "a JPEG picture like the last one is sent only once a second");
    SETTING(bool, outputAsChunks, true, "off: a frame leaves in one piece");
    SETTING(int, outputChunkSize, int(ChunkLayout::datagramSize), "bytes");
};

/// Turns textures into the chunks of a stream, beside the frame. Used for cameras, other textures and clouds of points.
class ViewSender {
public:
    struct Source {
        TexturePtr texture;
        /// Sides are multiples of 8.
        glm::ivec2 size;
        VelaYUVEncoder::Crop crop;
        /// The data in a frame before its picture.
        std::string head;
    };
    /// A frame, divided into datagrams.
    struct Frame {
        VelaMediaFrameFormat format;
        /// The size of the codec's result.
        size_t size;
        std::vector<std::string> chunks;
    };
    using Give = std::function<void(const Frame&)>;

    ViewSender(const ChunkLayout& layout, Give give) : layout(layout), give(std::move(give)) {}
    ~ViewSender() { Stop(); }

    /// Whether it is time for another picture, and there is room for it.
    bool IsDue(float picturesPerSecond);
    void Send(Source source, const ViewSettings& settings);
    /// Call this once a frame or more often: sends frames that are ready.
    void Update() {
        converter.Update();
        if (worker) worker->GiveNow();
    }

    /// Whether the codec is inside a call.
    bool IsEncoderBusy() const { return worker && worker->Busy(); }
    /// Encodes nothing more until Stop.
    void BeginEncoderTearDown();
    /// Waits for the codec's running call. The next picture becomes a key frame.
    void Stop();

private:
    struct Job {
        std::optional<VelaFrameData> picture;
        ViewSettings settings;
        std::string head;
    };
    /// These functions run on the worker's thread.
    std::optional<Frame> Work(Job job);
    std::string Encode(const VelaFrameData& picture, const ViewSettings& settings);
    bool IsRepeated(const std::string& frame);

    ChunkLayout layout;
    Give give;
    VelaYUVEncoder converter;
    double nextTime = 0;
    /// Counts the stops: pictures from before the last one are dropped.
    int run = 0;

    // Used only by the worker.
    uint16_t frameId = 0;
    std::optional<VideoEncoder> encoder;
    std::string lastFrame;
    double lastFrameTime = 0;

    std::optional<CodecWorker<Job, Frame>> worker;
};

} // namespace lumora
