#pragma once

#include "streaming/codecs/CodecWorker.h"
#include "streaming/codecs/VideoCodec.h"
#include "streaming/streams/ViewSender.h"

namespace lumora {

/// Decodes the frames of one stream beside the frame, all of them and in their order: most are made of the differences
/// to those before them.
class ViewReceiver {
public:
    struct Frame {
        std::string data;
        VelaMediaFrameFormat format = VelaMediaFrameFormat::VelaVPX;
        bool gzipped = false;
        /// Comes back with the picture.
        std::string note;
    };
    using Show = std::function<void(const VelaFrameData&, const std::string& note)>;

    explicit ViewReceiver(Show show) : show(std::move(show)) {}

    /// Both as they are at the first frame after a stop.
    int threadCount = 1;
    bool tryHardwareAcceleration = false;

    /// What is damaged is dropped, and nothing is shown before the first frame that stands by itself.
    void Take(Frame frame);
    /// Once a frame or more often: shows what is ready.
    void Update() {
        if (worker) worker->GiveNow();
    }
    /// Waits for the codec's call. The next frame that stands by itself begins anew.
    void Stop();

private:
    struct Shown {
        VelaFrameData picture;
        std::string note;
    };
    std::optional<VelaFrameData> Decode(const std::string& data, VelaMediaFrameFormat format);

    Show show;

    // The worker's.
    int threads = 1;
    bool hardware = false;
    std::optional<VideoDecoder> decoder;
    std::string codedSize;

    std::optional<CodecWorker<Frame, Shown>> worker;
};

} // namespace lumora
