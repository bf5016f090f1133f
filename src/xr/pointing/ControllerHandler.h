#pragma once

#include "engine/base/Event.h"
#include "engine/ui/Graphic.h"
#include "engine/xr/HeadsetState.h"
#include "xr/devices/CameraRig.h"
#include "xr/diagnostics/InputDiagnostics.h"
#include "xr/pointing/PointerRay.h"
#include "xr/pointing/ReticleHandler.h"

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

enum class InputModality { None, Gaze, Controllers, Hands, Mouse, Touch, Player };
/// None counts as Right wherever a side has to be picked.
enum class PrimarySide { None, Left, Right };
/// Hides a side's laser only, or its model too.
enum class InputSuppressionScope { Laser, All };

/// Where a pointer ends. Pan and tilt are those of a rotation, from 0 to 360, positive down and to the right; the
/// distance is in metres from the eyes.
struct PointerAngles {
    float pan = 0, tilt = 0, distance = 0;
};

/// Decides how the viewer points at things: in one way at a time, with the devices that are there, and not at all while
/// a guide holds the headset. In each frame, everything visible of the pointers is set from this class's state.
class ControllerHandler : public Component, public Singleton<ControllerHandler> {
public:
    /// Makes all pointers, with gaze and buttons. `dress` gives a pointer's object its look: a reticle below it, and
    /// the width and colour of its laser.
    static ControllerHandler& Build(const CameraRig& rig, const std::function<void(Object&)>& dress);
    explicit ControllerHandler(CameraRig rig) : rig(std::move(rig)) {}

    /// After the view has been turned, and before the reticles are placed.
    static constexpr int updateOrder = 50;
    void Awake() override;
    void Start() override;
    void LateUpdate() override;
    void OnDestroy() override;
    void OnFocus(bool hasFocus) override;

    // The viewer's present way to point.
    static InputModality Modality() { return modality; }
    static PrimarySide Primary() { return primarySide; }
    /// The controller that points; null while none does.
    static const ControllerState* PrimaryController();
    /// Whether the viewer is in a headset without any button: pointing with bare hands, which may be out of sight now,
    /// or by looking.
    static bool LacksButtons();
    /// "Gaze", "Left", "Right", "LeftHand", "RightHand", "Mouse", "Touch", "Player" or nothing: devices of a guided
    /// session know them by these names.
    static std::string_view ActiveControllerName();
    static bool MouseActive() { return modality == InputModality::Mouse; }
    bool IsSideActive(PrimarySide side) const;
    static bool HeadsetFound() { return Headset::Get().Running(); }
    static std::string HeadsetName() { return HeadsetFound() ? Headset::Get().Name() : ""; }

    /// The pointer's object and its parts. A mouse has neither laser nor ray, only a name beside it.
    static inline Ref<Object> activeController, activeReticle, activeLaserTransform;
    static inline Ref<PointerRay> activeRayInteractor;
    static inline Ref<LineRenderer> activeLine;
    static inline Ref<Label> activeTitle;
    static inline Ref<Ring> activeLoader;
    /// A pointer has gone and has left everything that it was on; null for mouse and touch.
    static inline Event<Object*> onPointerGone;

    // Changing the way to point. The reasons go to the log.
    void SetInput(InputModality newModality, PrimarySide side, std::string_view reason);
    void SetPrimary(PrimarySide side, std::string_view reason);
    /// Chooses the way to point by the kind of device, the connected controllers, and the user's wishes.
    void UpdateInput();
    /// Shows the pointer of another user whose view is watched. With `usesGaze`, that user points by looking.
    void ActivatePlayer(bool active, bool usesGaze = false);

    // Locking.
    /// Call this when a guide takes hold of this device: the user's input reaches nothing but `ownTools`, a question to
    /// try again, and messages and whatever else nobody could close here otherwise.
    void LockControllers();
    void UnlockControllers();
    /// Whether a guide holds the device, and no message is open.
    bool ControllersLocked() const { return controllersLocked; }
    /// Below these objects are the tools that a user keeps while a guide holds the device, or while it shows another
    /// user's view: such as the way out of the session.
    std::vector<Ref<Object>> ownTools;
    bool IsOwnTool(const Object* object) const;
    /// Locks or unlocks the pointers, as the guided session and an open question demand.
    void SetControllerAvailability(bool questionOpen);
    /// Hides the active ray while something else, such as a magnifier, needs its place.
    static void DisableInteractor() { interactorDisabled = true; }
    static void EnableInteractor() { interactorDisabled = false; }
    /// Hides a side's laser, or everything visible of it, as long as this reason is set.
    void SuppressInputVisuals(const std::string& reason, PrimarySide side, InputSuppressionScope scope);
    void ClearInputSuppression(const std::string& reason);

    // The models of controllers and hands. They are shown with their pointers, unless they are suppressed.
    /// The model stands below its controller's object.
    void RegisterControllerModel(Object& model);
    PerSide<Ref<Object>> handVisuals;
    /// On: the user wants to see only the lasers.
    static inline bool controllerHide = false;
    static void ToggleController() { controllerHide = !controllerHide; }

    static bool ReticlesVisible();
    /// A message or a question is open: pointers work then even when the view is dark.
    static inline bool panelShown = false;
    /// A panel is open that lets nothing behind it answer. It lifts a guide's lock.
    static inline bool messageShown = false;
    /// Sets how far lasers reach when they meet nothing, in metres.
    static void SetLaserDistance(float distance) { laserDistance = distance; }
    static inline float laserDistance = 4;

    // Where the pointers end and where the viewer looks, for skins that follow them.
    static inline float controllerPan = 0, controllerTilt = 0, controllerTargetDistance = 0;
    static inline float viewerPan = 0, viewerTilt = 0;
    /// The mouse's direction as angles: tilt, pan, 0.
    static inline glm::vec3 mouseDirection{0};
    /// Empty when the object does not point now.
    std::optional<PointerAngles> TryGetControllerRayData(const Object& controller) const;

    /// The pointers' objects.
    Ref<Object> gazeController, leftController, rightController, leftHandTracking, rightHandTracking;
    Ref<Object> mouseController, playerController;

    bool hideInputsDuringFade = true, hideControllersWhenNotFocused = true;

private:
    struct Suppression {
        PrimarySide side;
        InputSuppressionScope scope;
    };

    /// The handler's step in each frame, before that of the pointers.
    void Step();
    void FollowHardware();
    void FollowWearing();
    void FollowPresses();
    void KeepPrimaryTracked();
    bool UseHardware(std::string_view reason);
    void LeaveModality();
    void ApplyLock();
    bool HasOwnTools() const;
    bool MeetsOwnTool(const std::vector<PointerHit>& hits) const;
    void AllowScreenPointers(bool shown);
    void TakeSide(PrimarySide side);

    void PlacePointers();
    /// Switches objects, rays and lasers on and off. No other function does.
    void ShowPointers();
    void ShowRay(Object& pointer, bool shown, bool allowed, bool pressing);
    void Publish();
    bool IsDark() const;
    bool IsShown(Side side, InputModality kind) const;
    bool IsSuppressed(Side side) const;
    bool IsModelSuppressed(Side side) const;
    bool Attended() const;
    void ShowModels();
    Object* PointerOf(InputModality kind, Side side) const;
    /// Controllers or Hands, if the headset has them; else None.
    static InputModality Hardware();
    static bool DualControllersEnabled();
    static bool HandsEnabled();

    static inline InputModality modality = InputModality::None;
    static inline PrimarySide primarySide = PrimarySide::None;
    static inline bool interactorDisabled = false;

    const CameraRig rig;
    PrimarySide lastActiveHand = PrimarySide::Right;
    bool heldByGuide = false, controllersLocked = false, focused = true;
    /// On while the way to point is chosen anew because controllers or hands have come or gone, or the headset was put
    /// on or down.
    bool devicesChange = false;
    PerSide<bool> pressed;
    /// A hand that comes into view points too, until a side is chosen again.
    PerSide<bool> handCame;
    std::map<std::string, Suppression> suppressions;
    InputModality hardware = InputModality::None;
    std::optional<double> hardwareChanged, primaryUntrackedSince;
    PerSide<Ref<Object>> controllerModels;
    InputDiagnostics diagnostics{*this};
    Subscription step;
};

} // namespace lumora
