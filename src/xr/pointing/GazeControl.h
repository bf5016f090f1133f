#pragma once

#include "engine/ui/Graphic.h"

#include <functional>
#include <string>
#include <string_view>

namespace lumora {

/// Looking clicks: what is looked at for a while is clicked, once. Everything that can be clicked takes part by itself;
/// who has an own ring to fill, an own action or an own time says so with SetGazeObject when the pointer
/// PointerId::Gaze enters.
class GazeControl : public Component, public Singleton<GazeControl> {
public:
    void Awake() override;
    void Start() override;
    void Update() override;
    void OnDestroy() override;

    /// The head points, and looking clicks.
    static inline bool gazeActive = false, timerActive = false;
    /// Seconds until a look becomes a click: the preference "fGazeTimer".
    static inline float timeout = 2;
    static void EnableGaze(bool useTimer);
    static void DisableGaze();

    /// Starts to count anew, also for the object that is looked at already. An empty path is the object's scene path.
    /// Without a loader the reticle's ring fills; without an action nothing is clicked. A timeout below 0 is the usual
    /// one. Ignored while the head does not point.
    static void SetGazeObject(Object& object, std::string_view path, Ring* customLoader, std::function<void()> action,
                              float overrideTimeout = -1);
    /// Forgets what is looked at, until the gaze comes to something again.
    static void ResetGaze();
    /// Counts anew for the same object: after an ordinary click.
    static void ResetTimer() { gazeTime = 0; }

    /// What is looked at: its scene path, and since when. Empty and 0 without such a thing.
    static inline Ref<Object> gazeObject;
    static inline std::string gazeObjectPath;
    static inline double gazeStart = 0;
    /// 0 to 1; 0 for anything else than the object that is looked at.
    static float GazeProgress(const Object& object);
    /// Holds the ring of the object that is looked at; it is not clicked then.
    static void OverrideProgress(const Object& object, float progress);

    static void GazeClick();
    /// Goes on counting for the same object.
    static void GazeClickKeepFocus();

private:
    void FollowGaze();
    static void UpdateLoader();
    static void ShowProgress();
    static bool Perform();

    static inline Ref<Ring> gazeCustomLoader;
    static inline std::function<void()> gazeAction;
    static inline double gazeTime = 0;
    static inline float gazeFill = 0, gazeOverride = -1, customTimeout = -1;
    /// In this frame somebody has said what looking at his object does.
    static inline bool announced = false;
    /// What a click would reach now.
    Ref<Object> target;
};

} // namespace lumora
