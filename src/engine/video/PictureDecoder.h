#pragma once

#include "engine/base/Maths.h"
#include "engine/sound/MediaInput.h"

#include <array>
#include <vector>

struct AVBufferRef;
struct SwsContext;

namespace lumora {

/// A picture of a film as it was stored: brightness, two differences of colour and perhaps opacity, a byte each, top
/// row first. All frames of a film have planes of the same number and size.
struct FilmFrame {
    struct Plane {
        const uint8_t* bytes;
        int width, height, stride;
    };
    std::vector<Plane> planes;
    /// How red, green and blue are made from the first three planes and 1.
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
    /// Quarter turns clockwise until the picture is upright.
    int QuarterTurns() const { return quarterTurns; }

    /// A damaged packet gives no frame. At the end of the track, send null to get the frames that were held back.
    void Send(const AVPacket* packet);
    /// The next frame, with only its time set: Finish makes the rest if the frame is to be shown.
    std::optional<FilmFrame> Receive();
    void Finish(FilmFrame& frame);
    /// Call this after a seek, and to go on after the end.
    void Reset();
    /// On: frames on which no others depend are left out.
    void Hurry(bool on);

private:
    void UseHardware();
    MediaPtr<AVFrame> Convert(const AVFrame& from);

    MediaPtr<AVCodecContext> codec;
    SwsContext* scaler = nullptr;
    double startTime, frameTime, pixelShape = 1, lastTime = 0;
    int quarterTurns = 0;
    /// Format and size of the first frame.
    int format = -1, width = 0, height = 0;
};

/// The machine's hardware for decoding and encoding films, as FFmpeg knows it. It is looked for once; null when there
/// is none.
AVBufferRef* VideoHardware();

/// The usual time from one frame of a picture track to the next, in seconds.
double FrameTimeOf(const AVStream& track);

} // namespace lumora
