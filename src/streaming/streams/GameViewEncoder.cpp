#include "streaming/streams/GameViewEncoder.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/World.h"
#include "foundation/storage/VelaLogging.h"
#include "streaming/streams/StreamScreen.h"

namespace lumora {

using Mode = VelaMediaCaptureMode;

/// Whether the log names this frame: only some do, to show that a stream has started and goes on.
static bool IsToldOf(int number) { return number == 1 || number == 30 || number == 90; }

void GameViewEncoder::Awake() {
    endOfFrame = World::Get().At(Stage::EndOfFrame, [this] { CaptureAtEndOfFrame(); });
}

Camera* GameViewEncoder::LeftEye() const {
    const Camera* camera = mainCam ? mainCam.Get() : Camera::Main();
    return camera ? camera->mirrors.Get() : nullptr;
}

Camera* GameViewEncoder::Source() const {
    if (captureMode == Mode::RenderCam) return renderCam.Get();
    if (captureMode != Mode::MainCam) return nullptr;
    Camera* left = LeftEye();
    if (!left) return mainCam ? mainCam.Get() : Camera::Main();
    if (viewTargetIndex == VelaMediaViewTargetIndex::Left) return left;
    // The other eye's camera is on the same head, and draws into a picture of its own too.
    for (auto& camera : Camera::ByDepth())
        if (camera->target && camera != left && camera->GetObject().Parent() == left->GetObject().Parent())
            return camera.Get();
    return left;
}

void GameViewEncoder::LateUpdate() {
    sender.Update();
    afterRender.End();
    if (!onDataByteReadyEvent.HasListeners() && !onRawFrameReadyEvent.HasListeners()) return;
    // Copying and converting a picture can take as long as drawing it. A device that is slow anyway does so only for
    // every second frame, so that its own user has the better view.
    constexpr float slowFrame = 1 / 30.0f;
    bool rests = std::exchange(capturedLastFrame, false) && Time::UnscaledDelta() > slowFrame;
    if (!rests && sender.IsDue(settings.streamFPS)) {
        needUpdateTexture = true;
        if (IsToldOf(++requests))
            VelaLogging::Log(
                fmt::format("LUMO diag: capture requested #{} (StreamFPS={})", requests, settings.streamFPS),
                "GameViewEncoder");
    }
    Camera* source = Source();
    // The picture for a headset is lost after the frame, so it is copied at once. On a screen, the interface is drawn
    // after the camera, so the copy waits for that.
    if (needUpdateTexture && captureMode == Mode::MainCam && source && source->target)
        afterRender = source->afterRender.Add([this, source] { Capture(source); });
}

void GameViewEncoder::CaptureAtEndOfFrame() {
    if (!ActiveAndEnabled()) return;
    sender.Update();
    if (!needUpdateTexture) return;
    Camera* source = Source();
    if (source && source->target && captureMode == Mode::MainCam) return;
    if (source || captureMode == Mode::FullScreen || captureMode == Mode::Desktop) Capture(source);
}

void GameViewEncoder::Capture(Camera* source) {
    if (!std::exchange(needUpdateTexture, false)) return;
    capturedLastFrame = true;
    RenderTarget& target = Target();
    if (captureMode == Mode::MainCam && viewTargetIndex == VelaMediaViewTargetIndex::Stereo && LeftEye()) {
        Renderer::Copy(LeftEye(), target, {{0, 0}, {0.5f, 1}});
        Renderer::Copy(source, target, {{0.5f, 0}, {0.5f, 1}});
    } else if (captureMode != Mode::RenderCam) {
        // While nothing new is drawn, the last copy is as good as the next one.
        if (copiedFrame == Renderer::LastFrame().number) return SendCaptured();
        Renderer::Copy(source, target);
        copiedFrame = Renderer::LastFrame().number;
        return SendCaptured();
    } else if (panoramaMode) {
        if (!panorama) panorama = std::make_unique<PanoramaCapture>();
        panorama->Draw(*source, target);
    } else if (source->target) {
        if (!source->ActiveAndEnabled()) source->Render();
        Renderer::Copy(source, target);
    } else {
        source->target = captured;
        source->Render();
        source->target = nullptr;
    }
    copiedFrame = -1;
    SendCaptured();
}

RenderTarget& GameViewEncoder::Target() {
    glm::ivec2 size = StreamSize();
    if (!captured || !captured->Handle() || captured->Size() != size)
        captured = std::make_shared<RenderTarget>(size.x, size.y), copiedFrame = -1;
    return *captured;
}

glm::ivec2 GameViewEncoder::StreamSize() const {
    const Camera* source = Source();
    bool ownShape = captureMode == Mode::RenderCam && (panoramaMode || (source && source->target));
    glm::vec2 wanted = VelaMediaCore::MatchPadSize(resolution);
    if (!matchScreenAspect || ownShape) return glm::ivec2(wanted);
    glm::vec2 seen = source ? source->PixelSize() : glm::vec2(Display::Size());
    if (viewTargetIndex == VelaMediaViewTargetIndex::Stereo && LeftEye()) seen.x *= 2;
    if (seen.x < 1 || seen.y < 1) return glm::ivec2(wanted);
    float scale = std::min({1.0f, resolution.x / seen.x, resolution.y / seen.y});
    return VelaMediaCore::MatchPadSize(seen * scale * resolutionScaling);
}

void GameViewEncoder::SendCaptured() {
    if (preview) ShowOn(*preview, captured->Picture());
    // A part of the view keeps its shape.
    glm::vec2 part(viewScaleX, viewScaleY);
    glm::vec2 size = glm::vec2(captured->Size()) * part / std::max(part.x, part.y);
    sender.Send({.texture = captured->Picture(),
                 .size = part.x == part.y ? captured->Size() : VelaMediaCore::MatchPadSize(size),
                 .crop = {.flipX = viewFlipX,
                          .flipY = viewFlipY,
                          .scale = {viewScaleX, viewScaleY},
                          .offset = {viewOffsetX, viewOffsetY}},
                 .head = {}},
                settings);
}

void GameViewEncoder::Give(const ViewSender::Frame& frame) {
    if (IsToldOf(++frames))
        VelaLogging::Log(fmt::format("LUMO diag: encoder produced frame #{} ({} bytes)", frames, frame.size),
                         "GameViewEncoder");
    for (const std::string& chunk : frame.chunks)
        if (HasHeader(frame.format))
            onDataByteReadyEvent(chunk);
        else
            onRawFrameReadyEvent(chunk, frame.format);
}

void GameViewEncoder::OnDisable() {
    sender.Stop();
    needUpdateTexture = false;
    afterRender.End();
    requests = frames = 0;
}

} // namespace lumora
