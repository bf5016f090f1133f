#pragma once

#include "xr/devices/CameraRig.h"

#include <optional>

namespace lumora {

/// Decides whether the viewer looks through a headset or at a flat screen, and switches between them. When a headset is
/// wanted and none can start, its view is simulated on the screen.
class XRManager : public Component, public Singleton<XRManager> {
public:
    explicit XRManager(CameraRig rig) : rig(std::move(rig)) {}
    void Awake() override;
    void Start() override;
    void Update() override;
    void OnDestroy() override;

    /// Whether the headset's view is on, simulated or not.
    static inline bool vrActive = false;
    /// The start has decided on the first view; a headset may still be starting.
    static inline bool startupComplete = false;
    static inline bool userDeviceNameResolved = false;
    /// Waits until the whole start is over, but no longer than this many seconds.
    static Routine WaitForXRStartup(double timeoutSeconds);
    /// Whether a headset runs.
    static bool VrInitialized();

    enum class WithoutHeadset { Simulate, StayFlat };
    /// Start and stop take some frames, and wait for a node that is loading. A second order is refused while one runs.
    void StartXR(WithoutHeadset otherwise = WithoutHeadset::Simulate);
    void StopXR();
    /// Switches the view as a user wants it: without a simulation, unless the device is a phone with its viewer.
    void ToggleVR();
    /// Whether the user can be offered a switch of the view now.
    static bool CanToggleVR();
    bool InitInProgress() const { return initBusy; }
    /// Whether the last start found no headset, and simulates one.
    bool XrFailed() const { return xrFailed; }

    Event<> enterXREvent, exitXREvent;
    /// Raised with the new value of `vrActive`.
    Event<bool> xrActiveStateChange;

    /// Sets the flat view's angle, as a tour counts it (see FovMode); -1: the angle that was set last. Menu and tour
    /// have their own angles, and only the one of the two that is shown is applied. During the headset's view the angle
    /// is kept until that is left.
    void SetCameraFov(float fov, int fovMode, bool isTourFov);
    /// The angle for tours that set none.
    float nonXrCameraFov = 90;

    /// Looks ahead, level, and in this direction in the world, from the end of this frame on.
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
    void TellModeChanged(const Event<>& changed);
    void FollowHeadset();
    void GetDeviceName();
    void CheckVoid();

    bool startInVR = false, xrFailed = false, initBusy = false;
    float nonXRMenuFov = 90, nonXRTourFov = 90;
    /// The viewer's direction when the headset's view was left.
    glm::quat cameraRotation{1, 0, 0, 0};
    double timeInVoid = 0;
    bool voidReported = false;
};

} // namespace lumora
