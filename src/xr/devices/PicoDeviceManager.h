#pragma once

#include "engine/scene/Object.h"

#include <string>

namespace lumora {

/// Sets up a PICO headset through its maker's service: keys, sleep, and its screens. A step that fails is logged, and
/// the next one is tried.
class PicoDeviceManager : public Component, public Singleton<PicoDeviceManager> {
public:
    /// Whether the program is made for such a headset.
    static bool Wanted();
    void Awake() override { Claim(*this); }
    void Start() override;
    void OnDestroy() override;

    static inline bool bindSuccess = false;

    /// Pictures a second for this device; 0 for devices of other makers.
    static int GetTargetRefreshRate();
    /// Set the rate and the foveation, which are applied again whenever the headset's view is entered.
    void SetDisplayRefreshRate(float rate);
    void ApplyFoveation();

    /// Keeps the headset awake while it lies on a table and unpacks tours. Works only once the service is bound.
    static void GetWakeLock();
    static void ReleaseWakeLock();

private:
    Routine Bind();
    void Initialize();
    static void SetKeys();
    void OnEnterXR();
    static Routine Foveate();

    float lastRequestedRate = 0;
    bool foveationRequested = false;
    RoutineHandle foveating;
};

} // namespace lumora
