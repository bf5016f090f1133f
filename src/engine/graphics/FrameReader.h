#pragma once

#include "engine/graphics/Image.h"

#include <memory>
#include <optional>
#include <stdexcept>

namespace lumora {

/// Reads an animated GIF or WebP frame by frame, each composed on the whole canvas. Any thread, one at a time.
class FrameReader {
public:
    /// Null for a still picture; throws like DecodeImage. The data must outlive the reader.
    static std::unique_ptr<FrameReader> Open(std::string_view data);
    virtual ~FrameReader() = default;

    struct Frame {
        Image image;
        int milliseconds = 0;
    };
    /// The next frame. None after the last one, and where the rest of the file is damaged.
    virtual std::optional<Frame> Next() = 0;
    virtual void Restart() = 0;

    glm::ivec2 size{0};
    int frameCount = 0;
    /// How often the animation plays; 0: without end.
    int loopCount = 1;

protected:
    void SetSize(glm::ivec2 canvas) {
        constexpr int64_t kMaxCanvasPixels = 4096 * 4096;
        if (canvas.x <= 0 || canvas.y <= 0) throw Failed(Failure::Kind::Damaged, "a picture without a size");
        if (int64_t(canvas.x) * canvas.y > kMaxCanvasPixels) throw Failed(Failure::Kind::TooLarge, "a picture");
        size = canvas;
    }
    /// Files that ask for no time at all are made for browsers, which give them a tenth of a second.
    static int PlainDelay(int milliseconds) { return milliseconds > 10 ? milliseconds : 100; }
};

} // namespace lumora
