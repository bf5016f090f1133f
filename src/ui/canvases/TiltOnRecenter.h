#pragma once

#include "engine/ui/Graphic.h"
#include "xr/devices/CameraRig.h"

namespace lumora {

/// For viewers who lie in bed: a few seconds after the headset is put on, where they look becomes the front and the
/// horizon. Only where the preferences "bAllowTilt" and "bUseTilt" both want it.
class TiltOnRecenter : public Component {
public:
    /// With the panel that counts down.
    static TiltOnRecenter& Build(const CameraRig& rig);
    explicit TiltOnRecenter(CameraRig rig) : rig(std::move(rig)) {}
    void Start() override;
    void OnDestroy() override;

    /// Counts down, from the beginning when it counts already.
    void HandleHMDMounted();
    void PerformRecenter();
    /// The horizon is the room's again.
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
