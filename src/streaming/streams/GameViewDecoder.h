#pragma once

#include "engine/scene/Component.h"
#include "streaming/codecs/VelaYUVCore.h"
#include "streaming/streams/ViewReceiver.h"
#include "streaming/transport/LostChunks.h"

#include <deque>

namespace lumora {

/// Shows the picture that a GameViewEncoder streams.
class GameViewDecoder : public Component {
public:
    /// The label of the stream to show; read before the first datagram.
    uint16_t label = ChunkLayout::Video().label;
    bool tryHardwareAcceleration = false;
    int mediaThreadCount = 1;
    /// Seconds by which each frame is held back.
    float decoderDelay = 0;
    /// How the picture is smoothed on its way to the screen.
    VelaYUVDecoder look;

    /// Takes every datagram that arrives, and keeps those of its own stream.
    void ProcessImageData(std::string_view datagram);
    /// Gets requests for chunks that were lost on the way. With a listener, which sends them to the stream's sender,
    /// later frames wait a moment for the answer.
    Event<const std::string&> onChunksLostEvent;
    /// Takes parts of a stream that consists of JPEG pictures without headers.
    void ProcessMJPEGData(std::string_view piece);

    /// Raised for each new picture, which is upright like all textures.
    Event<const TexturePtr&> onReceivedTextureEvent;
    /// Raised after a picture of a desktop: the visible part, in the desktop's own pixels.
    Event<Rect> onReceivedDesktopFrameRectEvent;
    const TexturePtr& GetReceivedTexture() const { return received; }
    /// How many frames were sent so far, and came whole.
    ChunkReader::Tally Frames() const { return chunks ? chunks->Frames() : ChunkReader::Tally(); }

    /// The data about a captured desktop.
    struct Desktop {
        int scaling = 1;
        /// 1: Windows, 2: macOS, 3: Linux.
        int system = 0;
        Rect part;
    };
    /// Empty while the picture is not one of a desktop.
    const std::optional<Desktop>& GetDesktop() const { return desktop; }

    void Update() override;
    void LateUpdate() override { receiver.Update(); }
    /// Waits for the codec's running call. The next key frame starts the stream again.
    void OnDisable() override;

private:
    struct Held {
        double due;
        ViewReceiver::Frame frame;
    };
    void Read(std::string_view datagram);
    void Take(ViewReceiver::Frame frame);
    void Show(const VelaFrameData& picture, const std::string& fields);

    std::optional<ChunkReader> chunks;
    std::optional<LostChunks> lost;
    ViewReceiver receiver{[this](auto& picture, auto& note) { Show(picture, note); }};
    std::deque<Held> held;
    std::optional<Desktop> desktop;
    std::string jpeg;
    TexturePtr received;
};

} // namespace lumora
