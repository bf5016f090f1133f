#pragma once

#include "engine/scene/Object.h"

#include <optional>
#include <string>

namespace lumora {

/// Sets a PICO headset up through its maker's service: keys, sleep, and its screens. What fails there is logged, and
/// the next step is tried.
class PicoDeviceManager : public Component, public Singleton<PicoDeviceManager> {
public:
    /// Whether the program is made for such a headset.
    static bool Wanted();
    void Awake() override { Claim(*this); }
    void Start() override;
    void OnDestroy() override;

    static inline bool bindSuccess = false;

    /// Pictures a second for this device; 0 for other makers'.
    static int GetTargetRefreshRate();
    /// Both are asked for again whenever the headset's view is entered.
    void SetDisplayRefreshRate(float rate);
    void ApplyFoveation();

    /// Keeps the headset awake while it lies on a table and unpacks tours. Only once the service is bound.
    static void GetWakeLock();
    static void ReleaseWakeLock();

    /// Percent; none where the device does not tell.
    static std::optional<int> GetBatteryLevel();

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
