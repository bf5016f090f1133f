#pragma once

#include "xr/devices/CameraRig.h"

#include <optional>

namespace lumora {

/// Decides whether the viewer looks through a headset or at a flat screen, and leads from one to the other. Where a
/// headset is wanted and none can start, its view is simulated on the screen.
class XRManager : public Component, public Singleton<XRManager> {
public:
    explicit XRManager(CameraRig rig) : rig(std::move(rig)) {}
    void Awake() override;
    void Start() override;
    void Update() override;
    void OnDestroy() override;

    /// The headset's view is on, simulated or not.
    static inline bool vrActive = false;
    /// The start has decided which view it will be; a headset may still be starting.
    static inline bool startupComplete = false;
    static inline bool userDeviceNameResolved = false;
    /// Goes on when all of the start is over, and after so many seconds in any case.
    static Routine WaitForXRStartup(double timeoutSeconds);
    /// Whether a headset runs.
    static bool VrInitialized();

    enum class WithoutHeadset { Simulate, StayFlat };
    /// Both take some frames, and wait for a node that is loading. A second order while one runs is refused.
    void StartXR(WithoutHeadset otherwise = WithoutHeadset::Simulate);
    void StopXR();
    /// As a user asks for it: he wants no simulation, unless he has a phone and its viewer.
    void ToggleVR();
    /// Whether a user may be offered that now.
    static bool CanToggleVR();
    bool InitInProgress() const { return initBusy; }
    /// The last start found no headset, and simulates one.
    bool XrFailed() const { return xrFailed; }

    Event<> enterXREvent, exitXREvent;
    /// Told with the new value of `vrActive`.
    Event<bool> xrActiveStateChange;

    /// The flat view's angle, as a tour counts it (see FovMode); -1: the one that was set last. Menu and tour have
    /// their own, and only the one that is shown is applied. In the headset's view it waits until that is left.
    void SetCameraFov(float fov, int fovMode, bool isTourFov);
    /// Where a tour says nothing.
    float nonXrCameraFov = 90;

    /// Looks ahead, level, and turned to this heading in the world, from the end of this frame on.
    void ResetCamera(float heading = 0);

    const CameraRig rig;

private:
    Routine StartXRRoutine(WithoutHeadset otherwise);
    Routine StopXRRoutine();
    Routine WaitForLoading(std::string_view routine);
    void VREntered();
    void VRExited();
    void HeadsetLost();
    void ShowView();
    static void SetRefreshFrateVsync();
    void TellModeChanged(const Event<>& changed);
    void FollowHeadset();
    void GetDeviceName();
    void CheckVoid();

    bool startInVR = false, xrFailed = false, initBusy = false;
    float nonXRMenuFov = 90, nonXRTourFov = 90;
    /// Where the viewer looked when the headset's view was left.
    glm::quat cameraRotation{1, 0, 0, 0};
    double timeInVoid = 0;
    bool voidReported = false;
};

} // namespace lumora
