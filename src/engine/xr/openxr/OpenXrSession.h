#pragma once

#include "engine/xr/openxr/OpenXrControllers.h"
#include "engine/xr/openxr/OpenXrEye.h"
#include "engine/xr/openxr/OpenXrHands.h"
#include "engine/xr/openxr/OpenXrRoom.h"

namespace lumora {

/// The program's time in the headset, on the display's OpenGL context. The runtime lets it run and rest as it likes.
/// Everything throws std::runtime_error when it can't go on; HeadsetDevice tells what each step means.
class OpenXrSession {
public:
    explicit OpenXrSession(std::shared_ptr<OpenXrRuntime> runtime);
    /// Takes leave in order, as far as the runtime answers within a moment.
    void Exit();

    void BeginFrame();
    /// While it rests there are no frames, and the runtime sets no pace.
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
    /// None where the runtime does not tell.
    std::optional<bool> present;
    std::optional<XrFrameState> frame;
    /// When the last frame that was begun is shown; 0 while there are none.
    XrTime time = 0;
    /// As they were read last, and the space that they are told in.
    std::optional<PerSide<XrView>> views;
    XrSpace viewSpace = XR_NULL_HANDLE;
    glm::vec3 lastPlace{0};
    float scale = 1, wantedScale = 1;
};

} // namespace lumora
