#pragma once

#include "engine/base/Maths.h"
#include "engine/sound/MediaInput.h"

#include <array>
#include <vector>

struct AVBufferRef;
struct SwsContext;

namespace lumora {

/// One picture of a film as it was stored: brightness, two differences of colour and perhaps opacity, a byte each, top
/// row first. All frames of a film have planes of the same number and size.
struct FilmFrame {
    struct Plane {
        const uint8_t* bytes;
        int width, height, stride;
    };
    std::vector<Plane> planes;
    /// Red, green and blue, each from the first three planes and 1.
    std::array<glm::vec4, 3> toColour;
    double time = 0;
    MediaPtr<AVFrame> owner;
};

/// Turns the packets of a picture track into frames, on the machine's video hardware where there is some. Throws like
/// MediaInput.
class PictureDecoder {
public:
    PictureDecoder(const MediaInput& input, const AVStream& track);
    ~PictureDecoder();

    /// Width by height of one pixel.
    double PixelShape() const { return pixelShape; }
    /// Clockwise, until it stands upright.
    int QuarterTurns() const { return quarterTurns; }

    /// A damaged packet gives no frame. Null, at the end of the track, lets out those that were held back.
    void Send(const AVPacket* packet);
    /// The next frame with its time alone: Finish makes the rest, if it is to be shown.
    std::optional<FilmFrame> Receive();
    void Finish(FilmFrame& frame);
    /// After a seek, and to go on after the end.
    void Reset();
    /// Leaves out frames on which no other depends.
    void Hurry(bool on);

private:
    void UseHardware();
    MediaPtr<AVFrame> Convert(const AVFrame& from);

    MediaPtr<AVCodecContext> codec;
    SwsContext* scaler = nullptr;
    double startTime, frameTime, pixelShape = 1, lastTime = 0;
    int quarterTurns = 0;
    /// Those of the first frame.
    int format = -1, width = 0, height = 0;
};

/// What the machine has for decoding and encoding films, as FFmpeg knows it. Looked for once; null where there is none.
AVBufferRef* VideoHardware();

/// Seconds from one frame of a picture track to the next, as a rule.
double FrameTimeOf(const AVStream& track);

} // namespace lumora
