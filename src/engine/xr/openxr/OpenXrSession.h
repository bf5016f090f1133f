#pragma once

#include "engine/xr/openxr/OpenXrControllers.h"
#include "engine/xr/openxr/OpenXrEye.h"
#include "engine/xr/openxr/OpenXrHands.h"
#include "engine/xr/openxr/OpenXrRoom.h"

namespace lumora {

/// A session in the headset, on the display's OpenGL context. The runtime lets it run and rest as it likes. Its calls
/// throw std::runtime_error when they can't go on; HeadsetDevice describes the steps.
class OpenXrSession {
public:
    explicit OpenXrSession(std::shared_ptr<OpenXrRuntime> runtime);
    /// Leaves the session in order, as far as the runtime answers within a moment.
    void Exit();

    void BeginFrame();
    /// Whether a frame has begun. While the session rests there are no frames, and the runtime sets no pace.
    bool InFrame() const { return frame.has_value(); }
    HeadsetState Read();
    EyePictures BeginPictures();
    void EndFrame();

    void Recentre() { room.Recentre(); }
    bool SetRefreshRate(float rate);
    float RefreshRate();
    void SetRenderScale(float scale) { wantedScale = scale; }
    bool UseFoveation();
    bool TracksHands() const { return hands.has_value(); }

private:
    void PollEvents();
    void EnterState(XrSessionState next);
    void MakeEyes();
    void ReadEyes(const OpenXr::Moment& moment, HeadsetState& state);

    const std::shared_ptr<OpenXrRuntime> runtime;
    const OpenXr::Owned<XrSession> session;
    OpenXrRoom room;
    OpenXrControllers controllers;
    std::optional<OpenXrHands> hands;
    PerSide<std::optional<OpenXrEye>> eyes;

    XrSessionState state = XR_SESSION_STATE_UNKNOWN;
    bool running = false, drawing = false, foveated = false;
    /// Whether the headset is worn; none when the runtime does not tell.
    std::optional<bool> present;
    std::optional<XrFrameState> frame;
    /// When the last frame that was begun is shown; 0 while there are none.
    XrTime time = 0;
    /// The views as they were read last, and the space to which they refer.
    std::optional<PerSide<XrView>> views;
    XrSpace viewSpace = XR_NULL_HANDLE;
    glm::vec3 lastPlace{0};
    float scale = 1, wantedScale = 1;
};

} // namespace lumora
