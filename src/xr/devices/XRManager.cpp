/*
 * Switches the viewer between the flat view and VR, which can also be simulated without a headset.
 * StartXR and StopXR raise initBusy and launch a routine that waits for loading, starts or stops
 * the headset, lowers initBusy and ends in VREntered or VRExited; a start that finds no headset
 * may stay flat instead. These two set vrActive, turn the camera rig so that a tour keeps its
 * heading, choose what the window shows and tell the listeners. While VR is active, FollowHeadset
 * moves the rig's head and eyes, and Update watches that the rig does not stay in the void.
 */
#include "xr/devices/XRManager.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/System.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Display.h"
#include "engine/xr/DeviceServices.h"
#include "engine/xr/Headset.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/values/ViewAngles.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/ComingTours.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "xr/devices/CardboardStuff.h"
#include "xr/pointing/GazeControl.h"
#include "xr/turning/CameraRotationController.h"
#include "xr/turning/GyroscopeCameraRotation.h"
#include "xr/turning/LockPosition.h"
#include "xr/turning/PinchAndZoom.h"
#include "xr/turning/TouchCameraRotation.h"

#include <algorithm>

namespace lumora {

namespace {

/// The longest wait for nodes and skin, in seconds, before the view is switched all the same.
constexpr double loadingLimit = 20;

bool StartsInVR() {
    const LumoraConfig& config = LumoraConfig::Get();
    const AppSettings& settings = Customization::Get().appSettings;
    // The brand is asked first: a Cardboard build takes its own setting even when the viewer mode
    // is Server.
    if (config.buildForBrand == XRDeviceBrand::Cardboard) return settings.startInVRCardboard;
    if (config.viewerMode == ViewerMode::Server || config.buildForBrand == XRDeviceBrand::Standalone)
        return settings.startInVRStandalone;
    return settings.startInVR;
}

/// Turns the rig so that the view on the screen lies ahead in the headset, which is centred when it starts.
void TurnRigToView(const CameraRig& rig) {
    // With the rig at 0, the offset at 90 and the head at 10 degrees, a running headset turns the
    // rig to 100 and the head starts from zero. Without one the rig turns to 90 and the head keeps
    // its 10. Both look towards 100 once VREntered has put the offset back to zero, so this must
    // run before that.
    bool centred = XRManager::VrInitialized();
    NodeState::currentRigPanTour = EulerAngles((centred ? rig.head : rig.offset)->Rotation()).y;
    rig.rig->SetRotation(Euler(0, NodeState::currentRigPanTour, 0));
    // The headset's first pose may come only later.
    if (centred) rig.head->SetLocalRotation({1, 0, 0, 0});
}

} // namespace

void XRManager::Awake() {
    // A spare instance stops here and adds no listeners, or each event would be handled twice.
    if (!Claim(*this)) return;
    AppInfo::userDeviceName = System::DeviceModel();
    enterXREvent.Add(*this, [this] { GetDeviceName(); });
    Headset::Get().onPoses.Add(*this, [this] { FollowHeadset(); });
    Headset::Get().onPictures.Add(*this, [this](auto& pictures) {
        if (vrActive) rig.DrawInto(pictures);
    });
    Headset::Get().onLost.Add(*this, [this] { HeadsetLost(); });
}

void XRManager::Start() {
    nonXrCameraFov = nonXRMenuFov = nonXRTourFov = Customization::Get().appSettings.startFOV;
    startInVR = StartsInVR();
    if (startInVR) {
        Log::Info("X [XRManager Start] Starting in VR mode");
        VrInitialized() ? VREntered() : StartXR();
    } else {
        SetCameraFov(nonXRMenuFov, 0, false);
        VrInitialized() ? StopXR() : VRExited();
        GetDeviceName();
        // initBusy is set here when StopXR was just called, and the headset is then not started
        // again.
        if (Customization::Get().appSettings.startInHeadsetIfFound && Headset::Get().Real() && !initBusy)
            StartXR(WithoutHeadset::StayFlat);
    }
    // Says only that Start has run; a headset may still be starting, which initBusy shows to
    // WaitForXRStartup.
    startupComplete = true;
}

void XRManager::Update() { CheckVoid(); }

void XRManager::OnDestroy() {
    // These are static and outlive the object, so they are cleared for the next one, but not while
    // another instance is in charge.
    if (!Instance()) vrActive = startupComplete = userDeviceNameResolved = false;
}

bool XRManager::VrInitialized() { return Headset::Get().Running(); }

// One time limit covers the three waits, since the start is measured once: with 10 seconds, 6
// spent on the first leave 4 for the others together. When it runs out, the routine logs the
// reason and ends without telling its caller.
Routine XRManager::WaitForXRStartup(double timeoutSeconds) {
    const double start = Time::Real();
    auto over = [=](std::string_view problem) {
        if (Time::Real() - start <= timeoutSeconds) return false;
        Log::Error("[XRManager WaitForXRStartup] {}", problem);
        return true;
    };
    while (!Instance() || !startupComplete) {
        if (over(fmt::format("XRManager.Start did not complete within {}s, proceeding without XR", timeoutSeconds)))
            co_return;
        co_await NextFrame();
    }
    while (Instance() && The().initBusy) {
        if (over(fmt::format("XR init did not complete within {}s, proceeding without waiting for XR", timeoutSeconds)))
            co_return;
        co_await NextFrame();
    }
    while (!userDeviceNameResolved) {
        if (over(fmt::format("Device name not resolved within {}s, proceeding with fallback", timeoutSeconds)))
            co_return;
        co_await NextFrame();
    }
}

void XRManager::StartXR(WithoutHeadset otherwise) {
    if (initBusy) return Log::Error("[XRManager StartXR] Initialization is still busy, method aborted");
    if (vrActive) return Log::Info("[XRManager StartXR] XR already active");
    Log::Info("[XRManager StartXR] Initializing XR...");
    initBusy = true;
    StartRoutine(StartXRRoutine(otherwise));
}

void XRManager::StopXR() {
    if (initBusy) return Log::Error("[XRManager StopXR] Initialization is still busy, method aborted");
    initBusy = true;
    StartRoutine(StopXRRoutine());
}

void XRManager::ToggleVR() {
    if (auto* phone = CardboardStuff::Instance()) return phone->ToggleXR();
    // Someone who asks for VR without a headset keeps the flat view and gets no simulation.
    vrActive ? StopXR() : StartXR(WithoutHeadset::StayFlat);
}

bool XRManager::CanToggleVR() {
    if (!Instance() || !(Headset::Get().Real() || CardboardStuff::Instance())) return false;
    return !vrActive || Customization::Get().appSettings.canExitVR;
}

Routine XRManager::WaitForLoading(std::string_view routine) {
    auto loading = [] { return NodeState::nodesLoading || SkinLoadState::skinLoading; };
    if (!loading()) co_return;
    Log::Info("[XRManager {}] Waiting until loading is done...", routine);
    // Goes on after 20 seconds even if loading still hangs, so a mode change is delayed but not
    // prevented.
    co_await Until([=] { return !loading(); }, loadingLimit);
    if (loading()) Log::Error("[XRManager {}] Loading wait timed out after {}s", routine, loadingLimit);
}

Routine XRManager::StartXRRoutine(WithoutHeadset otherwise) {
    co_await Seconds(0.1);
    if (NodeState::tourLoaded) co_await WaitForLoading("StartXRRoutine");
    Headset& headset = Headset::Get();
    headset.Start();
    co_await Until([&headset] { return !headset.Starting(); });
    // Lowered before the early return, which would otherwise block later calls, and before
    // VREntered, whose listeners could not call StopXR otherwise.
    initBusy = false;
    if (!headset.Running() && otherwise == WithoutHeadset::StayFlat) co_return;
    // vrActive becomes true below even when this is set; VrInitialized tells whether a headset
    // really runs.
    xrFailed = !headset.Running();
    if (xrFailed) {
        Log::Info("[XRManager StartXR] {}, simulating XR mode...",
                  headset.Available() ? "Initializing XR failed" : "XR is not available for this build");
        SplashController::pauseSplash = false;
    } else {
        Log::Info("[XRManager StartXR] XR started.");
    }
    VREntered();
}

Routine XRManager::StopXRRoutine() {
    co_await Seconds(0.1);
    co_await WaitForLoading("StopXRRoutine");
    // Taken before the headset stops, because VRExited reads the heading from it.
    cameraRotation = rig.head->Rotation();
    Headset::Get().Stop();
    Log::Info("[XRManager StopXR] XR stopped");
    initBusy = false;
    VRExited();
}

/// The tour goes on in the window.
void XRManager::HeadsetLost() {
    if (!vrActive) return;
    cameraRotation = rig.head->Rotation();
    // When a stop is already under way, it leaves the view itself.
    initBusy ? rig.DrawInto({}) : VRExited();
}

void XRManager::VREntered() {
    Log::Info("[XRManager VREntered] VR mode activated");
    // ShowView and FollowHeadset read this, so it comes before them.
    vrActive = true;
    DeviceServices::Get().SetOrientation(DeviceServices::Orientation::Landscape);
    if (StateManager::IsTour()) TurnRigToView(rig);
    rig.offset->SetLocalPosition({0, 0, 0});
    rig.offset->SetLocalRotation({1, 0, 0, 0});
    ShowView();
    rig.SetFieldOfView(90);
    FollowHeadset();
    // The head must be in its place before listeners put panels around the viewer.
    if (auto* lock = rig.offset->Get<LockPosition>()) lock->Lock();
    TellModeChanged(enterXREvent);
}

void XRManager::VRExited() {
    Log::Info("[XRManager VRExited] Non-VR mode activated");
    vrActive = false;
    // Of the last view in a tour only the heading stays: a head that looked towards 135 degrees
    // and 20 down leaves the offset at 135 and a level head. SetRotation is not relative to the
    // rig, so a turn that TurnRigToView gave the rig does not add up.
    float heading = StateManager::IsTour() ? EulerAngles(cameraRotation).y : 0;
    rig.offset->SetLocalPosition({0, 0, 0});
    rig.offset->SetRotation(Euler(0, heading, 0));
    rig.head->SetLocalPosition({0, 0, 0});
    rig.head->SetLocalRotation({1, 0, 0, 0});
    bool upright = CardboardStuff::Instance() && Customization::Get().appSettings.cardboardPortrait;
    DeviceServices::Get().SetOrientation(upright ? DeviceServices::Orientation::Portrait
                                                 : DeviceServices::Orientation::Landscape);
    ShowView();
    // The first -1 takes the stored angle, and the second skips the conversion, which is done only
    // for modes above 0.
    SetCameraFov(-1, -1, StateManager::IsTour());
    ResetCamera(heading);
    TellModeChanged(exitXREvent);
}

void XRManager::ShowView() {
    using View = CameraRig::View;
    // Mirror is for a headset with screens of its own; otherwise the window itself shows both eyes
    // for a phone's viewer and the left eye elsewhere.
    bool screens = vrActive && Headset::Get().HasScreens();
    View inWindow = CardboardStuff::Instance() ? View::BothEyes : View::LeftEye;
    rig.Show(!vrActive ? View::Flat : screens ? View::Mirror : inWindow);
    Display::SetVerticalSync(vrActive && LumoraConfig::Get().BuildForType() == XRDeviceType::VrHeadset);
    if (auto* touch = rig.head->Get<TouchCameraRotation>()) touch->SetEnabled(!vrActive);
    if (auto* zoom = rig.head->Get<PinchAndZoom>()) zoom->SetEnabled(!vrActive);
    // Gyroscope and mouse turn the head where no headset does: in a phone's viewer, and on a desktop.
    if (auto* gyroscope = rig.head->Get<GyroscopeCameraRotation>()) gyroscope->SetEnabled(!VrInitialized());
    if (auto* mouse = rig.head->Get<CameraRotationController>()) mouse->SetEnabled(!screens);
}

// Call this last in a mode change, so that listeners find vrActive and the rig up to date.
void XRManager::TellModeChanged(const Event<>& changed) {
    for (auto* type : {"vractive", "ismobile", "hastouch"}) SkinEvents::InvokeEvent(type);
    changed();
    xrActiveStateChange(vrActive);
    GazeControl::ResetGaze();
    SkinEvents::InvokeActionSource("playerstatechanged");
}

void XRManager::FollowHeadset() {
    if (!vrActive) return;
    Headset& headset = Headset::Get();
    if (auto& head = headset.State().head) {
        rig.head->SetLocalPosition(head->position);
        rig.head->SetLocalRotation(head->rotation);
    }
    for (Side side : bothSides) {
        Object& eye = rig.Eye(side).GetObject();
        Pose pose = headset.Eye(side);
        eye.SetLocalPosition(pose.position);
        eye.SetLocalRotation(pose.rotation);
    }
}

void XRManager::ResetCamera(float heading) {
    StartRoutine([this, heading]() -> Routine {
        // Turns made later in the frame of the switch are overwritten here; VRExited has already
        // set the same view for the frame itself.
        co_await EndOfFrame();
        rig.offset->SetRotation(Euler(0, heading, 0));
        rig.head->SetLocalRotation({1, 0, 0, 0});
    });
}

void XRManager::SetCameraFov(float fov, int fovMode, bool isTourFov) {
    if (fov == -1) fov = isTourFov ? nonXRTourFov : nonXRMenuFov;
    if (fovMode > 0) fov = CalculateVerticalFOV(fov, fovMode);
    // A tour's angle is stored even while VR is active: after SetCameraFov(70, 0, true) the rig
    // keeps its field of view, and VRExited later asks with -1 and gets the 70.
    if (isTourFov) nonXRTourFov = fov;
    if (vrActive || (startInVR && initBusy)) return;
    rig.SetFieldOfView(StateManager::IsMenu() ? nonXRMenuFov : nonXRTourFov);
}

// Runs at a flat start and again when VR is entered, so a headset found later replaces the name of
// the computer or phone; a simulation leaves a resolved name alone.
void XRManager::GetDeviceName() {
    // With a flat start, a headset may still be found later.
    if (userDeviceNameResolved && !VrInitialized()) return;
    std::string& name = AppInfo::userDeviceName;
    if (Headset::Get().Running()) {
        name = Headset::Get().Name();
        Log::Info("[XRManager GetDeviceName] XR device name: {}", name);
    } else if (name.empty() || ContainsIgnoringCase(name, "unknown")) {
        name = "<not found>";
    }
    // The headsets of this maker all report the same name, so the size of the screen tells the model. Only an OpenXR
    // runtime gives the real name, and then the window is not the headset's screen.
    if (ContainsIgnoringCase(name, "oculus") && !Headset::Get().HasScreens()) {
        int width = Display::Size().x;
        name = width < 3664 ? "Oculus Quest 1" : width == 3664 ? "Oculus Quest 2" : "Oculus Quest 3";
    }
    userDeviceNameResolved = true;
}

/// The rig should stand in the void only while a node loads or the first tour is still being installed. If it stays
/// there for too long, the tour is shown again.
void XRManager::CheckVoid() {
    // Only x is compared: with a place at 1000, an x from 900 to 1100 is in place. An awaited tour
    // excuses any place, and either case starts the time anew.
    float x = rig.offset->Position().x;
    const float places[] = {ViewDistances::tourPosition.x, ViewDistances::menuPosition.x,
                            ViewDistances::surroundedPosition.x};
    bool inPlace = std::ranges::any_of(places, [x](float place) { return std::abs(x - place) <= 100; });
    if (inPlace || !ComingTours::awaited.empty()) {
        timeInVoid = 0;
        voidReported = false;
        return;
    }
    // Time behind the splash screen counts too, although nothing is done before it has finished.
    timeInVoid += Time::Delta();
    if (!SplashController::splashFinished) return;
    if (!NodeState::nodesLoading && timeInVoid > 10) {
        timeInVoid = 0;
        Log::Error("[XRManager CheckVoid] Camera too long in void while nodes have finished loading, hiding menu now");
        Navigator::Get().HideMenu();
    } else if (NodeState::nodesLoading && timeInVoid > 20 && !std::exchange(voidReported, true)) {
        // Logged once for each stay in the void, as voidReported is cleared only when the rig is
        // in place or a tour is awaited.
        Log::Error("[XRManager CheckVoid] Camera too long in void, loading takes > 20 seconds");
    }
}

} // namespace lumora
