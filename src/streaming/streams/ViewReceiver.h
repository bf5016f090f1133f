#pragma once

#include "streaming/codecs/CodecWorker.h"
#include "streaming/codecs/VideoCodec.h"
#include "streaming/streams/ViewSender.h"

namespace lumora {

/// Decodes the frames of a stream beside the program's own, all of them and in their order: most contain only the
/// differences to earlier ones. Of the pictures that are ready, only the newest is shown: a slow program would
/// otherwise have more to show the slower it is.
class ViewReceiver {
public:
    struct Frame {
        std::string data;
        VelaMediaFrameFormat format = VelaMediaFrameFormat::VelaVPX;
        bool gzipped = false;
        /// Returned with the picture.
        std::string note;
        /// The place in the stream, as ChunkReader gives it; none: frames come without gaps.
        std::optional<uint16_t> id;
    };
    using Show = std::function<void(const VelaFrameData&, const std::string& note)>;

    explicit ViewReceiver(Show show) : show(std::move(show)) {}

    /// Both settings are read at the first frame after a stop.
    int threadCount = 1;
    bool tryHardwareAcceleration = false;

    /// Damaged frames are dropped, and nothing is shown before the first key frame. Where frames are missing, the last
    /// picture stays until the next key frame: those between would mix two pictures.
    void Take(Frame frame);
    /// Call this once a frame: shows the newest picture, if there is a new one.
    void Update();
    /// Waits for the codec's running call. The next key frame starts the stream again.
    void Stop();

private:
    struct Shown {
        VelaFrameData picture;
        std::string note;
    };
    std::optional<VelaFrameData> Decode(const Frame& frame);

    Show show;

    // Used only by the worker.
    int threads = 1;
    bool hardware = false;
    std::optional<VideoDecoder> decoder;
    std::string codedSize;
    std::optional<uint16_t> lastId;
    /// A frame is missing since the last key frame.
    bool broken = false;

    /// Decoded, but not shown yet.
    std::optional<Shown> newest;
    std::optional<CodecWorker<Frame, Shown>> worker;
};

} // namespace lumora
