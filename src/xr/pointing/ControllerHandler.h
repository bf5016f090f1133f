#pragma once

#include "engine/base/Event.h"
#include "engine/ui/Graphic.h"
#include "engine/xr/HeadsetState.h"
#include "foundation/ports/Quiz.h"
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
/// A side's laser, or its model too.
enum class InputSuppressionScope { Laser, All };

/// Where a pointer ends. Pan and tilt are those of a rotation, from 0 to 360, down and to the right; metres from the
/// eyes.
struct PointerAngles {
    float pan = 0, tilt = 0, distance = 0;
};

/// Decides how the viewer points at things: in one way at a time, with the devices that are there, and not at all while
/// a guide holds the headset. Everything of one kind that is shown follows from its state in each frame.
class ControllerHandler : public Component, public Singleton<ControllerHandler> {
public:
    /// Makes all pointers, with gaze and buttons. The function gives a pointer's object its looks: a reticle below it,
    /// and its laser's width and colour.
    static ControllerHandler& Build(const CameraRig& rig, const std::function<void(Object&)>& dress);
    explicit ControllerHandler(CameraRig rig) : rig(std::move(rig)) {}

    /// After the view has been turned, before the reticles are placed.
    static constexpr int updateOrder = 50;
    void Awake() override;
    void Start() override;
    void LateUpdate() override;
    void OnDestroy() override;
    void OnFocus(bool hasFocus) override;

    // What the viewer points with now.
    static InputModality Modality() { return modality; }
    static PrimarySide Primary() { return primarySide; }
    /// "Gaze", "Left", "Right", "LeftHand", "RightHand", "Mouse", "Touch", "Player" or nothing: devices of a guided
    /// session know them by these names.
    static std::string_view ActiveControllerName();
    static bool MouseActive() { return modality == InputModality::Mouse; }
    bool IsSideActive(PrimarySide side) const;
    static bool HeadsetFound() { return Headset::Get().Running(); }
    static std::string HeadsetName() { return HeadsetFound() ? Headset::Get().Name() : ""; }

    /// The pointer's object, and what belongs to it. A mouse has neither laser nor ray, only the name beside it.
    static inline Ref<Object> activeController, activeReticle, activeLaserTransform;
    static inline Ref<PointerRay> activeRayInteractor;
    static inline Ref<LineRenderer> activeLine;
    static inline Ref<Label> activeTitle;
    static inline Ref<Ring> activeLoader;
    /// A pointer has left, with all that it was on; null for mouse and touch.
    static inline Event<Object*> onPointerGone;

    // Another way to point. The reasons go to the log.
    void SetInput(InputModality newModality, PrimarySide side, std::string_view reason);
    void SetPrimary(PrimarySide side, std::string_view reason);
    /// Chooses by the kind of device, what is connected, and what the user wants.
    void UpdateInput();
    /// Shows where another user points whose view is shown; that user may point by looking.
    void ActivatePlayer(bool active, bool usesGaze = false);

    // Who may point.
    /// A guide holds this device: nothing that the user does reaches anything.
    void LockControllers();
    void UnlockControllers();
    bool ControllersLocked() const { return controllersLocked; }
    /// Locks or unlocks as the guided session and an open question want it.
    void SetControllerAvailability(QuestionMode openQuestion);
    /// Takes the active ray away while something else, like a magnifier, uses its place.
    static void DisableInteractor() { interactorDisabled = true; }
    static void EnableInteractor() { interactorDisabled = false; }
    /// Keeps one side's laser, or all that is seen of it, hidden for as long as this reason stands.
    void SuppressInputVisuals(const std::string& reason, PrimarySide side, InputSuppressionScope scope);
    void ClearInputSuppression(const std::string& reason);

    // What is seen of controllers and hands themselves: shown with their pointers, unless it is suppressed.
    /// It stands below its controller's object.
    void RegisterControllerModel(Object& model);
    PerSide<Ref<Object>> handVisuals;
    /// The user wants only the lasers.
    static inline bool controllerHide = false;
    static void ToggleController() { controllerHide = !controllerHide; }

    static bool ReticlesVisible();
    /// A message or a question stands before the view: it can be answered in the dark too.
    static inline bool panelShown = false;
    /// How far lasers reach in the air, in metres.
    static void SetLaserDistance(float distance) { laserDistance = distance; }
    static inline float laserDistance = 4;

    // Where the pointers end and where the viewer looks, for skins that follow them.
    static inline float controllerPan = 0, controllerTilt = 0, controllerTargetDistance = 0;
    static inline float viewerPan = 0, viewerTilt = 0;
    /// The mouse's direction as angles: tilt, pan, 0.
    static inline glm::vec3 mouseDirection{0};
    /// None for an object that does not point now.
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

    /// Before the pointers' own step.
    void Step();
    void FollowHardware();
    void FollowPresses();
    void KeepPrimaryTracked();
    bool UseHardware(std::string_view reason);
    void LeaveModality();
    void TakeSide(PrimarySide side);

    void PlacePointers();
    /// The one place that switches objects, rays and lasers on and off.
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
    /// Controllers or Hands, when the headset has them.
    static InputModality Hardware();
    static bool DualControllersEnabled();
    static bool HandsEnabled();

    static inline InputModality modality = InputModality::None;
    static inline PrimarySide primarySide = PrimarySide::None;
    static inline bool interactorDisabled = false;

    const CameraRig rig;
    PrimarySide lastActiveHand = PrimarySide::Right;
    bool controllersLocked = false, focused = true;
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
