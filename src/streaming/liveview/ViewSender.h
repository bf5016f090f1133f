#pragma once

#include "streaming/codecs/CodecWorker.h"
#include "streaming/codecs/VelaJPEGCore.h"
#include "streaming/codecs/VelaYUVCore.h"
#include "streaming/codecs/VideoCodec.h"
#include "streaming/transport/ChunkWriter.h"

namespace lumora {

/// What a frame of a picture stream is. The number travels with each chunk of those whose name begins with "Vela"; the
/// others are for programs that know what they get.
enum class VelaMediaFrameFormat : uint8_t {
    RGBA = 0,
    YUV = 1,
    MJPEG = 10,
    VelaMJPEG = 11,
    VPX = 20,
    VelaVPX = 21,
    AV1 = 30,
    VelaAV1 = 31
};

enum class VelaZipProcessMode { None = 0, LowLatency = 1, HighPerformance = 2 };

/// How pictures are sent. All may change while they are.
struct ViewSettings {
    VelaMediaFrameFormat outputFormat = VelaMediaFrameFormat::VelaVPX;
    VelaMediaVPXVersion vpxVersion = VelaMediaVPXVersion::VP8;
    VelaChromaSubsampling chromaSubsampling = VelaChromaSubsampling::Subsampling420;
    /// Pictures a second; 0: none.
    float streamFPS = 20;
    /// From 1 to 100.
    int quality = 40;
    /// Frames from one that stands by itself to the next.
    int maxKeyframeInterval = 30;
    /// From 0, the best picture, to 16, the quickest.
    int motionEstimationLevel = 8;
    int mediaThreadCount = 2;
    bool tryHardwareAcceleration = false;
    VelaMediaCompressionMode compressionMode = VelaMediaCompressionMode::OptimizeForLatency;
    VelaZipProcessMode gZipMode = VelaZipProcessMode::None;
    /// A JPEG picture that is the same as the last one is sent again only once a second.
    bool ignoreSimilarTexture = true;
    /// Off: a frame leaves in one piece.
    bool outputAsChunks = true;
    int outputChunkSize = ChunkLayout::datagramSize;
};

/// Turns textures into the chunks of one stream, beside the frame: what the view of a camera, any other texture and a
/// cloud of points have in common.
class ViewSender {
public:
    struct Source {
        TexturePtr texture;
        /// Sides are multiples of 8.
        glm::ivec2 size;
        VelaYUVEncoder::Crop crop;
        /// What stands in a frame before its picture.
        std::string head;
    };
    /// One frame, in pieces that are datagrams.
    struct Frame {
        VelaMediaFrameFormat format;
        /// As it came from the codec.
        size_t size;
        std::vector<std::string> chunks;
    };
    using Give = std::function<void(const Frame&)>;

    ViewSender(const ChunkLayout& layout, Give give) : layout(layout), give(std::move(give)) {}
    ~ViewSender() { Stop(); }

    /// Whether it is time for another picture, and there is room for it.
    bool IsDue(float picturesPerSecond);
    void Send(Source source, const ViewSettings& settings);
    /// Once a frame.
    void Update() { converter.Update(); }

    /// A codec is inside a call.
    bool IsEncoderBusy() const { return worker && worker->Busy(); }
    /// Encodes nothing more until Stop.
    void BeginEncoderTearDown();
    /// Waits for the codec's call; the next picture begins anew with a key frame.
    void Stop();

private:
    struct Job {
        std::optional<VelaFrameData> picture;
        ViewSettings settings;
        std::string head;
    };
    /// All of them on the worker's thread.
    std::optional<Frame> Work(Job job);
    std::string Encode(const VelaFrameData& picture, const ViewSettings& settings);
    bool IsRepeated(const std::string& frame);

    ChunkLayout layout;
    Give give;
    VelaYUVEncoder converter;
    double nextTime = 0;
    /// Pictures that arrive after a stop belong to nobody.
    int run = 0;

    // The worker's.
    uint16_t frameId = 0;
    std::optional<VideoEncoder> encoder;
    std::string lastFrame;
    double lastFrameTime = 0;

    std::optional<CodecWorker<Job, Frame>> worker;
};

} // namespace lumora
