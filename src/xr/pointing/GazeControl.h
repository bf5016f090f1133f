#pragma once

#include "engine/ui/Graphic.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Clicks by looking: an object that the user looks at for a while is clicked once. What comes under a resting look by
/// itself was not meant, and is clicked only by another look. All clickable objects take part by themselves. An object
/// with a ring, an action or a time of its own calls SetGazeObject when the pointer PointerId::Gaze enters it.
class GazeControl : public Component, public Singleton<GazeControl> {
public:
    void Awake() override;
    void Start() override;
    void Update() override;
    void OnDestroy() override;

    /// `gazeActive`: the head points. `timerActive`: looking also clicks.
    static inline bool gazeActive = false, timerActive = false;
    /// Seconds until a look becomes a click: the preference `gazeTimer`.
    static inline float timeout = 2;
    static void EnableGaze(bool useTimer);
    static void DisableGaze();
    /// After `EnableGaze`, for a user who goes on looking: what is ahead now counts as something that came by itself.
    static void ExpectAnotherLook();

    /// Starts to count anew, even when the user already looks at the object. An empty path means the object's scene
    /// path. Without a loader the reticle's ring fills; without an action nothing is clicked. A timeout below 0 means
    /// the usual one. Does nothing while the head does not point.
    static void SetGazeObject(Object& object, std::string_view path, Ring* customLoader, std::function<void()> action,
                              float overrideTimeout = -1);
    /// Forgets the object until the gaze comes to one again.
    static void ResetGaze();
    /// Counts anew for the same object, after an ordinary click.
    static void ResetTimer() { gazeTime = 0; }

    /// The object under the gaze, its scene path, and the time since when; empty and 0 without one.
    static inline Ref<Object> gazeObject;
    static inline std::string gazeObjectPath;
    static inline double gazeStart = 0;
    /// From 0 to 1 for the object under the gaze; 0 for any other.
    static float GazeProgress(const Object& object);
    /// Holds the ring of the object under the gaze at this progress; then the object is not clicked.
    static void OverrideProgress(const Object& object, float progress);

    /// Clicks the web page in the middle of the view, if one is there.
    static void SimulateClickAtCenterOfView();
    static void GazeClick();
    /// Clicks, and goes on counting for the same object.
    static void GazeClickKeepFocus();
    /// A look clicks.
    static inline Event<> onClick;

private:
    void FollowGaze();
    /// Whether the object has come under the look, and not the look to the object.
    static bool CameByItself(const Object& object);
    /// Whether the look has gone on to another spot of a page, which then is the new one.
    bool HasLeftSpot(const PointerHit& page);
    static void UpdateLoader();
    static void ShowProgress();
    static bool Perform();

    static inline Ref<Ring> gazeCustomLoader;
    static inline std::function<void()> gazeAction;
    static inline double gazeTime = 0;
    static inline float gazeFill = 0, gazeOverride = -1, customTimeout = -1;
    /// Whether an object has called SetGazeObject in this frame.
    static inline bool announced = false;
    /// Where the look was in the last frames, the latest at the end; fewer when it has just been switched on.
    static inline std::vector<glm::vec3> lastWays;
    /// Where the look rests without clicking, on what came by itself or on the spot of a page that it has clicked.
    static inline std::optional<glm::vec3> restingWay;
    /// The object that a click would reach now, and the spot in it, if it is a page.
    Ref<Object> target;
    glm::vec3 spot{0};
    Subscription afterPointers;
};

} // namespace lumora
