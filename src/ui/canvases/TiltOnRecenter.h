#pragma once

#include "engine/ui/Graphic.h"
#include "xr/devices/CameraRig.h"

namespace lumora {

/// For viewers who lie in bed: a few seconds after the headset is put on, the direction of their view becomes the front
/// and the horizon. Only when both preferences `allowTilt` and `useTilt` are on.
class TiltOnRecenter : public Component {
public:
    /// Also makes the panel that counts down.
    static TiltOnRecenter& Build(const CameraRig& rig);
    explicit TiltOnRecenter(CameraRig rig) : rig(std::move(rig)) {}
    void Start() override;
    void OnDestroy() override;

    /// Starts the countdown, or starts it again.
    void HandleHMDMounted();
    void PerformRecenter();
    /// Returns to the horizon of the room.
    void ResetTilt();

private:
    static bool TiltWanted();
    Routine ShowRecenterTimer();
    void SetTilt(float degrees);

    const CameraRig rig;
    Ref<Object> recenterScreen;
    Ref<Label> recenterText;
    RoutineHandle countdown;
};

} // namespace lumora
