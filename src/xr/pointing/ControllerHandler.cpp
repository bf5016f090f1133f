/*
 * Chooses how the user points and keeps the pointer objects, their lasers and the published
 * "active" references in line with that choice. Preferences, the view's mode and the devices lead
 * to UpdateInput or UseHardware, and from there to SetInput, which leaves the old modality and
 * takes the new side. Step runs per frame: it applies the lock, follows devices and presses, and
 * ends in ShowPointers, which derives visibility from the shared state. PlacePointers moves the
 * pointers when new poses come, and LateUpdate reads the resulting angles.
 */
#include "xr/pointing/ControllerHandler.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/World.h"
#include "engine/web/WebView.h"
#include "engine/xr/Headset.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/EnumNames.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/InteractionRule.h"
#include "foundation/ports/Quiz.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "xr/controllers/ControllerSimulator.h"
#include "xr/controllers/StickScrolling.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/EmptyClickDetector.h"
#include "xr/pointing/GazeControl.h"
#include "xr/pointing/GlobalButtonDeselect.h"
#include "xr/pointing/MouseCursorVisibility.h"
#include "xr/pointing/XRScreenPointerController.h"

#include <algorithm>

namespace lumora {

namespace {

/// Delays before a change counts: devices come and go for a moment when they are picked up, and a controller disappears
/// for a moment behind the back.
constexpr double inputModeDebounceSeconds = 0.2, autoPrimarySwitchSeconds = 0.75;
/// The ways to point that use a left and a right device.
constexpr std::array sidedKinds{InputModality::Controllers, InputModality::Hands};

// None falls to the right side, so code that must tell it apart has to check first, as
// IsSideActive does.
Side ToSide(PrimarySide side) { return side == PrimarySide::Left ? Side::Left : Side::Right; }
PrimarySide ToPrimary(Side side) { return side == Side::Left ? PrimarySide::Left : PrimarySide::Right; }
Side Other(Side side) { return side == Side::Left ? Side::Right : Side::Left; }
bool HasSides(InputModality kind) { return std::ranges::count(sidedKinds, kind) > 0; }
XRDeviceBrand Brand() { return LumoraConfig::Get().buildForBrand; }

/// Whether the mouse can point: on a desktop, and in a simulated headset's view, where nothing else could.
bool MouseAvailable() {
    auto* manager = XRManager::Instance();
    return Brand() == XRDeviceBrand::Standalone || (XRManager::vrActive && manager && manager->XrFailed());
}

/// Whether the headset shows its pictures to nobody, as on a table.
bool IsPutDown() { return Headset::Get().HasScreens() && !Headset::Get().State().worn; }

/// The pose from which a controller or a hand points; none while it is not tracked.
std::optional<Pose> Aim(InputModality kind, Side side) {
    const HeadsetState& state = Headset::Get().State();
    if (kind == InputModality::Controllers && state.controllers[side]) return state.controllers[side]->aim;
    if (kind == InputModality::Hands && state.hands[side]) return state.hands[side]->aim;
    return {};
}

/// Whether a controller's trigger is pulled, or a hand pinches.
bool Presses(InputModality kind, Side side) {
    const HeadsetState& state = Headset::Get().State();
    if (kind == InputModality::Hands) return state.hands[side] && state.hands[side]->pinching;
    return kind == InputModality::Controllers && state.controllers[side] && state.controllers[side]->trigger == true;
}

} // namespace

// Creates the input object with its helpers and then the pointers, which start inactive until
// ShowPointers turns them on. The handler's references must be set before its Start runs, since
// that leads to ShowPointers, which uses them without a check.
ControllerHandler& ControllerHandler::Build(const CameraRig& rig, const std::function<void(Object&)>& dress) {
    Object& object = Object::Create("Input");
    auto& handler = object.Add<ControllerHandler>(rig);
    object.Add<ControllerButtons>();
    object.Add<GazeControl>();
    object.Add<EmptyClickDetector>();
    object.Add<GlobalButtonDeselect>();
    object.Add<MouseCursorVisibility>();
    object.Add<StickScrolling>();
    // On a desktop, widgets use the same keys for the selection.
    if (LumoraConfig::Get().BuildForType() == XRDeviceType::VrHeadset) object.Add<ControllerSimulator>();

    // The ids follow the order of the addLaser calls below: the left controller gets FirstRay, the
    // player's pointer FirstRay + 4. Reordering the calls changes the ids.
    int nextRay = PointerId::FirstRay;
    auto addLaser = [&](const char* name) -> Object& {
        Object& pointer = Object::CreateInactive(name, rig.offset.Get());
        pointer.Add<PointerRay>(nextRay++);
        pointer.Add<LineRenderer>();
        pointer.SetLayer(Layer::NotMagnified);
        // Comes after the components are added, so `dress` can already find the ray and the line
        // on the object.
        dress(pointer);
        return pointer;
    };
    handler.leftController = addLaser("LeftController");
    handler.rightController = addLaser("RightController");
    handler.leftHandTracking = addLaser("LeftHand");
    handler.rightHandTracking = addLaser("RightHand");
    handler.playerController = addLaser("PlayerController");

    // Hangs on the head and so turns with the view. It gets no LineRenderer here, which is why
    // ShowRay tests for one.
    handler.gazeController = Object::CreateInactive("GazeController", rig.head.Get());
    handler.gazeController->Add<PointerRay>(PointerId::Gaze);
    dress(*handler.gazeController);

    // Has no PointerRay, so Publish leaves the active ray, laser and reticle null for mouse and
    // touch.
    handler.mouseController = Object::CreateInactive("MouseController", rig.rig.Get());
    handler.mouseController->Add<XRScreenPointerController>();
    dress(*handler.mouseController);
    return handler;
}

void ControllerHandler::Awake() {
    // A handler whose claim is refused registers no step, and so does not compete for the
    // pointers.
    if (!Claim(*this)) return;
    interactorDisabled = controllerHide = false;
    step = World::Get().At(
        Stage::Pointers, [this] { Step(); }, -1);
}

void ControllerHandler::Start() {
    for (auto* each : {&preferences.gazeMode, &preferences.useHands})
        each->onChange.Add(*this, [this](Scope) { UpdateInput(); });
    preferences.handedness.Follow(*this, [this](const std::string& hand) {
        // Any text other than "left", in whatever case, means right. The hand is remembered even
        // while the modality has no sides, so that UseHardware starts with it later.
        lastActiveHand = EqualsIgnoringCase(hand, "Left") ? PrimarySide::Left : PrimarySide::Right;
        if (HasSides(modality)) SetPrimary(lastActiveHand, "sHandedness");
    });
    if (auto* manager = XRManager::Instance()) manager->xrActiveStateChange.Add(*this, [this](bool) { UpdateInput(); });

    Headset& headset = Headset::Get();
    headset.onPoses.Add(*this, [this] { PlacePointers(); });
    headset.onWorn.Add(*this, [this](bool) { FollowWearing(); });
    // Remembers hands that come into view after the primary side was taken. IsShown then shows
    // such a hand beside the primary one, until TakeSide clears the marks.
    headset.onHand.Add(*this, [this](Side side, bool seen) { handCame[side] = seen; });
    headset.onController.Add(*this, [](Side side, bool connected) {
        Log::Info("[ControllerHandler] {} controller {}", NameOf(side), connected ? "added" : "removed");
    });
    UpdateInput();
}

void ControllerHandler::OnDestroy() {
    // While an instance is registered, the modality and side belong to it, so a handler that was
    // refused in Awake must not reset them.
    if (Instance()) return;
    step.End();
    modality = InputModality::None;
    primarySide = PrimarySide::None;
}

const ControllerState* ControllerHandler::PrimaryController() {
    auto& controller = Headset::Get().State().controllers[ToSide(primarySide)];
    return modality == InputModality::Controllers && controller ? &*controller : nullptr;
}

bool ControllerHandler::LacksButtons() {
    bool hasButtons = modality == InputModality::Controllers || modality == InputModality::Player;
    // In a simulated headset's view the mouse has its buttons, so it does not count as lacking
    // them. Gaze and hands do.
    bool simulated = modality == InputModality::Mouse && !Headset::Get().HasScreens();
    return XRManager::vrActive && !hasButtons && !simulated;
}

std::string_view ControllerHandler::ActiveControllerName() {
    bool left = primarySide == PrimarySide::Left;
    switch (modality) {
    case InputModality::None: return {};
    case InputModality::Controllers: return left ? "Left" : "Right";
    case InputModality::Hands: return left ? "LeftHand" : "RightHand";
    default: return NameOf(modality);
    }
}

// A hand must be shown to count as active, while a controller need only be connected, even if it
// is untracked at the moment.
bool ControllerHandler::IsSideActive(PrimarySide side) const {
    if (side == PrimarySide::None) return false;
    if (modality == InputModality::Hands) return IsShown(ToSide(side), modality);
    return modality == InputModality::Controllers && Headset::Get().State().controllers[ToSide(side)];
}

bool ControllerHandler::DualControllersEnabled() {
    return Customization::Get().appSettings.allowDualControllers && preferences.useDualControllers.Get();
}

bool ControllerHandler::HandsEnabled() {
    return Customization::Get().appSettings.allowHands && preferences.useHands.Get();
}

// Choosing the way to point.

void ControllerHandler::UpdateInput() {
    XRDeviceBrand brand = Brand();
    bool handheld = brand == XRDeviceBrand::Cardboard || brand == XRDeviceBrand::Tablet;
    // Handheld devices ignore the gaze preference: a Cardboard uses the gaze exactly while its
    // headset view is on, a Tablet not at all. Both otherwise end at Touch, two lines below.
    bool gaze = handheld ? brand == XRDeviceBrand::Cardboard && XRManager::vrActive : preferences.gazeMode.Get();
    // The order of these returns is the order of precedence: gaze, touch, tracked or connected
    // devices, mouse, nothing. A headset that was put down skips the gaze and falls through to the
    // rest.
    if (gaze && !IsPutDown()) return SetInput(InputModality::Gaze, PrimarySide::None, "UpdateInput/gaze");
    if (handheld) return SetInput(InputModality::Touch, PrimarySide::None, "UpdateInput/Cardboard/device");
    if (UseHardware("UpdateInput/VR")) return;
    if (MouseAvailable()) return SetInput(InputModality::Mouse, PrimarySide::None, "UpdateInput/Standalone");
    SetInput(InputModality::None, PrimarySide::None, "UpdateInput/VR/noHardware");
}

/// Controllers that lie on the table are still connected: when they are not tracked, the hands count.
InputModality ControllerHandler::Hardware() {
    // A user who has put down the headset looks at the window, and uses the mouse.
    if (IsPutDown() && MouseAvailable()) return InputModality::None;
    auto tracked = [](InputModality kind) { return Aim(kind, Side::Left) || Aim(kind, Side::Right); };
    // Tracked controllers win over tracked hands. Without either, controllers that are merely
    // connected still count, so losing sight of both does not end their modality.
    if (tracked(InputModality::Controllers)) return InputModality::Controllers;
    if (tracked(InputModality::Hands) && HandsEnabled()) return InputModality::Hands;
    auto& controllers = Headset::Get().State().controllers;
    return controllers.left || controllers.right ? InputModality::Controllers : InputModality::None;
}

/// False when the headset has neither controllers nor hands.
bool ControllerHandler::UseHardware(std::string_view reason) {
    InputModality kind = Hardware();
    if (kind == InputModality::None) return false;
    SetInput(kind, lastActiveHand, reason);
    return true;
}

void ControllerHandler::SetInput(InputModality newModality, PrimarySide side, std::string_view reason) {
    // Stands before the lock check, so repeating the current choice while locked gives no warning.
    if (newModality == modality && side == primarySide) return diagnostics.DiagLogSetInputSkip(reason);
    // Under the lock, a change passes only while `devicesChange` is set, which FollowHardware and
    // FollowWearing do around their calls.
    if (controllersLocked && !devicesChange)
        return Log::Warning("[ControllerHandler SetInput] Controllers locked, ignoring {}/{} ({})", NameOf(newModality),
                            NameOf(side), reason);
    if (newModality == InputModality::Mouse && !MouseAvailable())
        return Log::Warning("[ControllerHandler SetInput] Mouse not available on this platform, ignoring ({})", reason);
    Log::Warning("[ControllerHandler SetInput] {}/{} -> {}/{} ({})", NameOf(modality), NameOf(primarySide),
                 NameOf(newModality), NameOf(side), reason);
    if (newModality != modality) {
        // Must run while `modality` still holds the old value, since it tells listeners which
        // pointers are gone.
        LeaveModality();
        modality = newModality;
        if (modality == InputModality::Gaze) GazeControl::EnableGaze(true);
    }
    TakeSide(side);
}

void ControllerHandler::LeaveModality() {
    // With None in place, the ShowPointers call below hides the old pointers before onPointerGone
    // is raised, so listeners find them already inactive.
    InputModality old = std::exchange(modality, InputModality::None);
    GazeControl::DisableGaze();
    ShowPointers();
    if (old == InputModality::None) return;
    // Mouse and touch share one object and have no ray of their own, so they are reported with
    // null.
    if (old == InputModality::Mouse || old == InputModality::Touch) return onPointerGone(nullptr);
    // For gaze and player the side makes no difference to PointerOf, so this one call covers them;
    // controllers and hands need the second call too.
    onPointerGone(PointerOf(old, Side::Left));
    if (HasSides(old)) onPointerGone(PointerOf(old, Side::Right));
}

// Unlike SetInput, this works under the lock as well, so either hand can become the primary one
// while a guide holds the controls.
void ControllerHandler::SetPrimary(PrimarySide side, std::string_view reason) {
    if (side == primarySide) return;
    Log::Warning("[ControllerHandler SetPrimary] {} -> {} ({})", NameOf(primarySide), NameOf(side), reason);
    TakeSide(side);
}

void ControllerHandler::TakeSide(PrimarySide side) {
    primarySide = side;
    // None is not remembered: after a spell of gaze or mouse, the devices return with the hand
    // that was used last.
    if (side != PrimarySide::None) lastActiveHand = side;
    AppInfo::controllerName = ActiveControllerName();
    handCame = {};
    // Gives the new primary side the full delay before KeepPrimaryTracked may switch away from it.
    primaryUntrackedSince.reset();
    ShowPointers();
}

void ControllerHandler::ActivatePlayer(bool active, bool usesGaze) {
    if (active) SetInput(InputModality::Player, PrimarySide::None, "ActivatePlayer");
    // SetInput may have refused because of the lock, and a call with false must not end a modality
    // that is not the player's.
    if (modality != InputModality::Player) return;
    if (!active) return SetInput(InputModality::None, PrimarySide::None, "ActivatePlayer(false)");
    if (usesGaze && !controllersLocked) GazeControl::EnableGaze(true);
}

// Following the devices.

void ControllerHandler::Step() {
    // First, because SetInput and ShowRay depend on the lock. It is checked per frame since
    // `messageShown` can change it without a call to LockControllers or UnlockControllers.
    // ShowPointers comes last, so that what the steps in between decide shows in the same frame.
    ApplyLock();
    FollowHardware();
    FollowPresses();
    KeepPrimaryTracked();
    diagnostics.DiagCheckPoseDivergence();
    ShowPointers();
}

void ControllerHandler::FollowHardware() {
    // Each change restarts the delay. If controllers vanish at 1.0 s and return at 1.1 s, the
    // result is applied at 1.3 s; as it equals the current choice, SetInput skips it.
    if (InputModality now = Hardware(); std::exchange(hardware, now) != now) hardwareChanged = Time::Now();
    if (!hardwareChanged || Time::Now() - *hardwareChanged < inputModeDebounceSeconds) return;
    hardwareChanged.reset();
    diagnostics.DiagLogModeEvent("ApplyInputMode", NameOf(hardware));
    // The gaze stays while devices come and go. When it ends, UpdateInput asks for the hardware
    // afresh, so nothing is lost by dropping this change.
    if (modality == InputModality::Gaze) return;
    // Also while a guide holds the device: the user's own tools must stay in reach.
    devicesChange = true;
    // When the last device is gone, a modality with sides has lost its pointers and needs a
    // replacement. Others, such as the mouse, go on.
    if (!UseHardware("ApplyInputMode") && HasSides(modality)) UpdateInput();
    devicesChange = false;
}

/// A headset on a table looks at nothing, but it is still moved. Its user's hands and controllers come and go by
/// themselves.
void ControllerHandler::FollowWearing() {
    if (modality == InputModality::Player || !preferences.gazeMode.Get()) return;
    devicesChange = true;
    UpdateInput();
    devicesChange = false;
    if (modality == InputModality::Gaze) GazeControl::ExpectAnotherLook();
}

/// The side on which the trigger is pulled becomes the primary one.
void ControllerHandler::FollowPresses() {
    for (Side side : bothSides) {
        // The state is stored even when the press is ignored, so a trigger that is still held when
        // the gaze ends does not count as a new pull.
        bool now = Presses(modality, side), before = std::exchange(pressed[side], now);
        if (now && !before && !GazeControl::gazeActive)
            SetPrimary(ToPrimary(side),
                       fmt::format("{}{}", modality == InputModality::Hands ? "Pinch" : "Trigger", NameOf(side)));
    }
}

void ControllerHandler::KeepPrimaryTracked() {
    Side side = ToSide(primarySide);
    if (!HasSides(modality) || Aim(modality, side)) return primaryUntrackedSince.reset();
    // The clock runs on while the other side is untracked too. If the primary controller is lost
    // at 10.0 s and the other is tracked from 10.5 s, the switch comes at 10.75 s; if it is
    // tracked from 11.0 s, at once. Hands switch without this delay.
    if (!primaryUntrackedSince) primaryUntrackedSince = Time::Real();
    if (!Aim(modality, Other(side))) return;
    if (modality == InputModality::Hands)
        SetPrimary(ToPrimary(Other(side)), fmt::format("HandTrackingLost/{}", NameOf(side)));
    else if (!DualControllersEnabled() && Time::Real() - *primaryUntrackedSince >= autoPrimarySwitchSeconds)
        SetPrimary(ToPrimary(Other(side)), "SyncSideVisibility/autoPrimaryUntracked");
}

void ControllerHandler::PlacePointers() {
    // Hidden pointers are moved too, so they are in place when they get shown. One that is not
    // tracked keeps its last pose.
    for (InputModality kind : sidedKinds)
        for (Side side : bothSides)
            if (auto aim = Aim(kind, side)) PointerOf(kind, side)->Get<PointerRay>()->Aim(*aim);
}

// Locking.

void ControllerHandler::LockControllers() {
    heldByGuide = true;
    ApplyLock();
}

void ControllerHandler::UnlockControllers() {
    heldByGuide = false;
    ApplyLock();
}

void ControllerHandler::ApplyLock() {
    // A message suspends the lock without ending the guide's hold: `heldByGuide` stays set, and
    // the lock returns once the message is gone.
    bool locks = heldByGuide && !messageShown;
    if (controllersLocked == locks) return;
    Log::Warning("[ControllerHandler ApplyLock] Controllers {}", locks ? "locked" : "unlocked");
    if (locks) {
        GazeControl::ResetGaze();
        controllersLocked = true;
        return ShowPointers();
    }
    // Read before LeaveModality sets the modality to None.
    bool looked = modality == InputModality::Gaze;
    LeaveModality();
    primarySide = PrimarySide::None;
    // Must come before UpdateInput, or SetInput would refuse the new choice. Modality and side
    // were set to None above, so that returning to the earlier choice is not skipped as the same
    // state.
    controllersLocked = false;
    UpdateInput();
    // The lock may have ended for a question or a message, which has opened where the user looks.
    if (looked) GazeControl::ExpectAnotherLook();
}

bool ControllerHandler::IsOwnTool(const Object* object) const {
    auto isAround = [=](auto& tools) { return tools && object->IsBelow(*tools); };
    // Null also ends here: the returned pointer converts to false for null and to true for an
    // object that belongs to the user's tools.
    if (!object || std::ranges::any_of(ownTools, isAround) || IsOpenHereAlone(*object)) return object;
    return (object->Get<WebView>() && IsOnlyRead(*object)) || Quiz::Get().MayTryAgain(*object);
}

bool ControllerHandler::MeetsOwnTool(const std::vector<PointerHit>& hits) const {
    // Only the front hit counts, so a tool that is covered by something else can't be used through
    // it.
    return !hits.empty() && IsOwnTool(hits.front().object.Get());
}

void ControllerHandler::SetControllerAvailability(bool questionOpen) {
    // An open question that may be answered under control lifts the lock even while the guide
    // still holds the controls.
    bool answers = questionOpen && Customization::Get().appQuestionSettings.allowQuestionsWhenControlled;
    GuideHoldsControls() && !answers ? LockControllers() : UnlockControllers();
}

void ControllerHandler::SuppressInputVisuals(const std::string& reason, PrimarySide side, InputSuppressionScope scope) {
    // No pointer has the side None, so such an entry would suppress nothing.
    if (reason.empty() || side == PrimarySide::None)
        return Log::Warning("[ControllerHandler SuppressInputVisuals] Invalid args reason={} side={}", reason,
                            NameOf(side));
    // One entry per reason: a repeated reason replaces its side and scope, while different reasons
    // add up. A side stays suppressed until the last entry for it is cleared.
    suppressions[reason] = {side, scope};
}

void ControllerHandler::ClearInputSuppression(const std::string& reason) { suppressions.erase(reason); }

bool ControllerHandler::IsSuppressed(Side side) const {
    return std::ranges::any_of(suppressions, [=](auto& entry) { return entry.second.side == ToPrimary(side); });
}

bool ControllerHandler::IsModelSuppressed(Side side) const {
    // The laser goes off with an entry of any scope, the model only with the scope All.
    return std::ranges::any_of(suppressions, [=](auto& entry) {
        return entry.second.side == ToPrimary(side) && entry.second.scope == InputSuppressionScope::All;
    });
}

// Showing.

void ControllerHandler::RegisterControllerModel(Object& model) {
    // A model that is not below one of the two controller pointers is ignored.
    for (Side side : bothSides)
        if (model.IsBelow(*PointerOf(InputModality::Controllers, side))) controllerModels[side] = model;
}

void ControllerHandler::OnFocus(bool hasFocus) {
    focused = hasFocus;
    diagnostics.DiagLogFocus(focused, "window");
}

/// Whether the user attends to the program. For a user who wears a headset, the desktop's focus does not matter.
bool ControllerHandler::Attended() const {
    const Headset& headset = Headset::Get();
    return !hideControllersWhenNotFocused || (headset.HasScreens() ? headset.State().focused : focused);
}

static bool NothingToPointAt() { return StateManager::IsFaded() && !ControllerHandler::panelShown; }

bool ControllerHandler::IsDark() const { return hideInputsDuringFade && NothingToPointAt(); }

bool ControllerHandler::ReticlesVisible() {
    return !interactorDisabled && SplashController::splashFinished && !NothingToPointAt();
}

bool ControllerHandler::IsShown(Side side, InputModality kind) const {
    if (modality != kind || !Aim(kind, side) || IsDark()) return false;
    // Besides the primary side, a hand shows if it came into view after the last TakeSide. With
    // the right hand primary and the left one already visible then, the left stays hidden unless
    // dual controllers are enabled.
    return side == ToSide(primarySide) || (kind == InputModality::Hands && handCame[side]) || DualControllersEnabled();
}

Object* ControllerHandler::PointerOf(InputModality kind, Side side) const {
    switch (kind) {
    case InputModality::None: break;
    case InputModality::Gaze: return gazeController.Get();
    case InputModality::Controllers: return (side == Side::Left ? leftController : rightController).Get();
    case InputModality::Hands: return (side == Side::Left ? leftHandTracking : rightHandTracking).Get();
    case InputModality::Mouse:
    case InputModality::Touch: return mouseController.Get();
    case InputModality::Player: return playerController.Get();
    }
    return nullptr;
}

void ControllerHandler::ShowPointers() {
    // Must come first: the next line and ShowRay compare against the `activeController` that is
    // set there.
    Publish();
    bool onScreen = activeController == mouseController;
    mouseController->SetActive(onScreen);
    // Panels on a flat screen move with the view, so the gaze never reaches them: mouse and fingers still work there.
    // The same holds for the panels of a guide who sees another user's view.
    bool forPanels = modality == InputModality::Player || (modality == InputModality::Gaze && !XRManager::vrActive);
    Pointers& pointers = Pointers::Get();
    AllowScreenPointers(onScreen || forPanels);
    pointers.screenReachesWorld = !forPanels;
    // Under the lock, keys work only while one of the user's own tools is active in the scene.
    pointers.keysAllowed = !controllersLocked || HasOwnTools();

    bool attended = Attended();
    // Covers both kinds and sides whatever the modality is, so the pointers of the kind not in use
    // are switched off here.
    for (InputModality kind : sidedKinds)
        for (Side side : bothSides)
            ShowRay(*PointerOf(kind, side), IsShown(side, kind), attended && !IsSuppressed(side), Presses(kind, side));
    // Follows `gazeActive` and not the modality, because ActivatePlayer can turn on the gaze
    // beside the player's pointer.
    ShowRay(*gazeController, GazeControl::gazeActive && !IsDark(), true, false);
    // Until the session has placed another user's pointer, it stands in the viewer's eye and must not show.
    bool placed = playerController->LocalPosition() != glm::vec3(0);
    ShowRay(*playerController, modality == InputModality::Player, placed, false);
    ShowModels();
}

bool ControllerHandler::HasOwnTools() const {
    return std::ranges::any_of(ownTools, [](auto& tools) { return tools && tools->ActiveInScene(); });
}

/// On a desktop that simulates a phone, the mouse acts as a finger. So both are allowed together.
void ControllerHandler::AllowScreenPointers(bool shown) {
    Pointers& pointers = Pointers::Get();
    // Without a lock or without own tools, no position needs testing, and mouse and touch get the
    // same answer: locked with no tools gives false for both.
    if (!shown || !controllersLocked || ownTools.empty()) {
        shown &= !controllersLocked;
        return pointers.Allow(shown, shown);
    }
    const InputState& input = Input::State();
    auto onTool = [&](glm::vec2 position) { return MeetsOwnTool(pointers.AllAt(position)); };
    // The test for touches is needed because all_of is true for an empty list. One finger beside
    // the tools blocks touch as a whole.
    pointers.Allow(onTool(input.mousePosition),
                   !input.touches.empty() && std::ranges::all_of(input.touches, onTool, &Touch::position));
}

void ControllerHandler::ShowModels() {
    for (Side side : bothSides) {
        bool wanted = SplashController::splashFinished && !IsModelSuppressed(side);
        if (auto& model = controllerModels[side]) model->SetActive(wanted && !controllerHide);
        // `controllerHide` affects the controller models alone; a hand's visual follows its
        // pointer instead.
        if (auto& hand = handVisuals[side]) hand->SetActive(wanted && IsShown(side, InputModality::Hands));
    }
}

// Three levels are kept apart: `shown` activates the object, `allowed` enables its ray, and `lit`
// enables the line, which also waits for the splash screen to finish.
void ControllerHandler::ShowRay(Object& pointer, bool shown, bool allowed, bool pressing) {
    if (shown && controllersLocked)
        allowed &= MeetsOwnTool(Pointers::Get().AllAlong({pointer.Position(), pointer.Forward()}));
    allowed &= !(interactorDisabled && activeController == &pointer);
    PointerRay& ray = *pointer.Get<PointerRay>();
    ray.freeLength = laserDistance;
    bool lit = allowed && SplashController::splashFinished;
    // Has to happen before SetEnabled below overwrites the state that the diagnostics read.
    for (Side side : bothSides)
        if (&pointer == PointerOf(InputModality::Controllers, side)) diagnostics.BeforeShowing(side, shown && lit);
    ray.SetEnabled(allowed);
    if (auto* laser = pointer.Get<LineRenderer>()) laser->SetEnabled(lit);
    pointer.SetActive(shown);
    ray.Point(pressing);
}

void ControllerHandler::Publish() {
    Object* pointer = PointerOf(modality, ToSide(primarySide));
    // While the gaze is active, its reticle carries title and loader, even if the active pointer
    // is the player's.
    Object* signs = GazeControl::gazeActive ? gazeController.Get() : pointer;
    auto* reticle = signs ? signs->GetBelow<ReticleHandler>(true) : nullptr;
    Ref<Label> title = reticle ? reticle->reticleText : nullptr;
    // The text on the old reticle is removed here: the code that wrote it would later clear the new reticle instead.
    if (activeTitle && activeTitle != title) activeTitle->SetText({});
    activeTitle = title;
    activeLoader = reticle ? reticle->reticleLoader : nullptr;

    activeController = pointer;
    activeLine = pointer ? pointer->Get<LineRenderer>() : nullptr;
    // Pointers without a ray leave the laser and reticle references null, but title and loader
    // above are still set if the pointer has a reticle.
    activeRayInteractor = pointer ? pointer->Get<PointerRay>() : nullptr;
    activeLaserTransform = activeRayInteractor ? pointer : nullptr;
    activeReticle = activeRayInteractor && reticle ? &reticle->GetObject() : nullptr;
}

// Angles.

void ControllerHandler::LateUpdate() {
    glm::vec3 view = EulerAngles(rig.head->Rotation());
    viewerPan = view.y;
    viewerTilt = view.x;
    // If the active pointer has no enabled ray, pan, tilt and distance keep their last values.
    if (auto end = activeController ? TryGetControllerRayData(*activeController) : std::nullopt) {
        controllerPan = end->pan;
        controllerTilt = end->tilt;
        controllerTargetDistance = end->distance;
    } else if (MouseActive()) {
        mouseDirection = EulerAngles(mouseController->Rotation());
    }
}

std::optional<PointerAngles> ControllerHandler::TryGetControllerRayData(const Object& controller) const {
    auto* ray = controller.Get<PointerRay>();
    if (!ray || !ray->ActiveAndEnabled()) return {};
    // The direction is seen from the rig's origin, the distance from the head. With the rig at (0,
    // 0, 0), the head at (0, 1.6, 0) and the ray ending at (0, 0, 5), the direction is level and
    // the distance about 5.25.
    glm::vec3 end = ray->End(), angles = EulerAngles(LookRotation(end - rig.rig->Position()));
    return PointerAngles{angles.y, angles.x, glm::distance(end, rig.head->Position())};
}

} // namespace lumora
