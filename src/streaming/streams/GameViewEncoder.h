#pragma once

#include "engine/graphics/Camera.h"
#include "streaming/streams/PanoramaCapture.h"
#include "streaming/streams/ViewSender.h"

namespace lumora {

/// The picture that is streamed: the view of a second camera, the picture of the main camera, or the finished screen.
enum class VelaMediaCaptureMode { RenderCam = 0, MainCam = 1, FullScreen = 2, Desktop = 3 };

/// The eye whose picture of a headset's view is streamed; Stereo: both, side by side.
enum class VelaMediaViewTargetIndex { Left = 0, Right = 1, Stereo = 2 };

/// Streams the view of this device's user. While it is disabled, or nobody listens, nothing is captured.
class GameViewEncoder : public Component {
public:
    ViewSettings settings;
    /// A headset has no desktop: there, Desktop means the full screen.
    VelaMediaCaptureMode captureMode = VelaMediaCaptureMode::MainCam;
    /// The camera to stream; none: the world's main camera.
    Ref<Camera> mainCam;
    Ref<Camera> renderCam;
    /// A view outside a headset has only one eye.
    VelaMediaViewTargetIndex viewTargetIndex = VelaMediaViewTargetIndex::Left;
    /// On: the second camera draws everything around it, as a panorama twice as wide as high.
    bool panoramaMode = false;

    /// The largest size to send. When the picture keeps the shape of its source, it may use only a part.
    glm::vec2 resolution{1280, 720};
    float resolutionScaling = 1;
    bool matchScreenAspect = true;
    /// Whether the picture is mirrored; the part that is sent, and its distance from the middle.
    bool viewFlipX = false, viewFlipY = false;
    float viewScaleX = 1, viewScaleY = 1, viewOffsetX = 0, viewOffsetY = 0;

    /// Gets the chunks for the stream link.
    Event<const std::string&> onDataByteReadyEvent;
    /// Gets the frames of formats without a header. Those of RGBA and YUV have their top row first.
    Event<const std::string&, VelaMediaFrameFormat> onRawFrameReadyEvent;

    /// An object that also shows the captured picture on this device.
    Ref<Object> preview;

    /// The last captured picture; null before the first.
    TexturePtr GetStreamTexture() const { return captured ? captured->Picture() : nullptr; }
    glm::ivec2 StreamSize() const;

    /// Whether the codec is inside a call. To stop without waiting for it: BeginEncoderTearDown, wait while this is
    /// true, disable.
    bool IsEncoderBusy() const { return sender.IsEncoderBusy(); }
    void BeginEncoderTearDown() { sender.BeginEncoderTearDown(); }

    /// After everything that moves cameras.
    static constexpr int updateOrder = 1900;
    void Awake() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    /// The camera that draws the picture, or the last of several; null when there is none.
    Camera* Source() const;
    /// Null for a flat view.
    Camera* LeftEye() const;
    void CaptureAtEndOfFrame();
    void Capture(Camera* source);
    /// The target for the captured picture, as large as the stream.
    RenderTarget& Target();
    void SendCaptured();
    void Give(const ViewSender::Frame& frame);

    ViewSender sender{ChunkLayout::Video(), [this](auto& frame) { Give(frame); }};
    std::shared_ptr<RenderTarget> captured;
    std::unique_ptr<PanoramaCapture> panorama;
    bool needUpdateTexture = false, capturedLastFrame = false;
    /// The number of the frame in `captured`; -1: the picture there is none of the screen's.
    long copiedFrame = -1;
    Subscription afterRender, endOfFrame;
    /// Counted since the component was enabled.
    int requests = 0, frames = 0;
};

} // namespace lumora
