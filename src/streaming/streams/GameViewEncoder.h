#pragma once

#include "engine/graphics/Camera.h"
#include "streaming/streams/PanoramaCapture.h"
#include "streaming/streams/ViewSender.h"

namespace lumora {

/// Which picture is streamed: what a second camera sees, what the main camera has drawn, or the finished screen.
enum class VelaMediaCaptureMode { RenderCam = 0, MainCam = 1, FullScreen = 2, Desktop = 3 };

/// Whose picture of a headset's view is streamed; Stereo: both, side by side.
enum class VelaMediaViewTargetIndex { Left = 0, Right = 1, Stereo = 2 };

/// Streams what the user of this device sees. While it is disabled, or nobody listens, nothing is captured.
class GameViewEncoder : public Component {
public:
    ViewSettings settings;
    /// There is no desktop in a headset: Desktop means the full screen.
    VelaMediaCaptureMode captureMode = VelaMediaCaptureMode::MainCam;
    /// None: the world's main camera.
    Ref<Camera> mainCam;
    Ref<Camera> renderCam;
    /// Any other view than a headset's has one eye.
    VelaMediaViewTargetIndex viewTargetIndex = VelaMediaViewTargetIndex::Left;
    /// The second camera sees all around, as a panorama twice as wide as high.
    bool panoramaMode = false;

    /// The largest size that is sent, and what of it is used where the picture keeps the shape of its source.
    glm::vec2 resolution{1280, 720};
    float resolutionScaling = 1;
    bool matchScreenAspect = true;
    /// Mirrored; the part that is kept, and where it lies from the middle.
    bool viewFlipX = false, viewFlipY = false;
    float viewScaleX = 1, viewScaleY = 1, viewOffsetX = 0, viewOffsetY = 0;

    /// The chunks, for the stream link.
    Event<const std::string&> onDataByteReadyEvent;
    /// Frames of the formats without a header. Those of RGBA and YUV have their top row first.
    Event<const std::string&, VelaMediaFrameFormat> onRawFrameReadyEvent;

    /// Also shows on this device what is captured.
    Ref<Object> preview;

    /// One picture now, whatever the pace.
    void RequestTextureUpdate() { needUpdateTexture = true; }
    /// As it was captured last; null before the first.
    TexturePtr GetStreamTexture() const { return captured ? captured->Picture() : nullptr; }
    glm::ivec2 StreamSize() const;

    /// Inside a call of the codec. To end without waiting for one: BeginEncoderTearDown, wait while it is busy,
    /// disable.
    bool IsEncoderBusy() const { return sender.IsEncoderBusy(); }
    void BeginEncoderTearDown() { sender.BeginEncoderTearDown(); }

    /// After whatever moves the cameras.
    static constexpr int updateOrder = 1900;
    void Awake() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    /// The camera that draws the picture, or the last one that draws a part of it; null where there is none.
    Camera* Source() const;
    /// Null for a flat view.
    Camera* LeftEye() const;
    void CaptureAtEndOfFrame();
    void Capture(Camera* source);
    /// To capture into, as large as the stream.
    RenderTarget& Target();
    void SendCaptured();
    void Give(const ViewSender::Frame& frame);

    ViewSender sender{ChunkLayout::Video(), [this](auto& frame) { Give(frame); }};
    std::shared_ptr<RenderTarget> captured;
    std::unique_ptr<PanoramaCapture> panorama;
    bool needUpdateTexture = false;
    Subscription afterRender, endOfFrame;
    /// Since it was enabled.
    int requests = 0, frames = 0;
};

} // namespace lumora
