#include "editions/marlo/MarloVRFlow.h"

#include "editions/marlo/MarloMenu.h"
#include "engine/base/Log.h"
#include "engine/graphics/Display.h"
#include "engine/net/Http.h"
#include "engine/scene/MethodTable.h"
#include "engine/xr/DeviceServices.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "panorama/LoadTourData.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/NodeState.h"
#include "tour/TourManager.h"
#include "tour/WayOut.h"
#include "ui/canvases/Fades.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/web/WebViewHolder.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

/// Lets editions bind these functions to their own controls.
[[maybe_unused]] const bool flowCallable[] = {
    MethodTable::Add<MarloVRFlow>("BeginExitFlow", [](MarloVRFlow& flow, auto) { flow.BeginExitFlow(); }),
    MethodTable::Add<MarloVRFlow>("HandleBackButton", [](MarloVRFlow& flow, auto) { flow.HandleBackButton(); })};

using Orientation = DeviceServices::Orientation;

constexpr const char* EXIT_DIALOG = "vrexit";
/// Seconds to wait until a running load has settled or a headset was left.
constexpr double LOAD_GATE_TIMEOUT = 20;

bool IsSwitching() { return XRManager::The().InitInProgress(); }

/// Waits until the screen has turned, but not for long: it never turns on a phone whose user has locked it, or in a
/// window that fills the desktop.
Wait TurnScreen(Orientation wanted) {
    constexpr double longest = 2;
    DeviceServices::Get().SetOrientation(wanted);
    auto turned = [upright = wanted == Orientation::Portrait] {
        glm::ivec2 size = Display::Size();
        return Display::Maximised() || (upright ? size.y >= size.x : size.x >= size.y);
    };
    return Until(turned, longest);
}

Object* PreloadScreen() {
    Object* screen = Customization::Get().appSettings.cardboardMenu.Get();
    return screen && screen->Active() ? screen : nullptr;
}

} // namespace

void MarloVRFlow::Start() {
    marloMenu = Get<MarloMenu>();
    XRManager::The().exitXREvent.Add(*this, [this] { OnExitedXR(); });
    Customization::Get().appController.AddEscapeClickEvents.Add(*this, [this] { HandleBackButton(); });
    EventManager::onTourStart.Add(*this, [] { DeviceServices::Get().SetOrientation(Orientation::Landscape); });
    EventManager::onMenuShown.Add(*this, [this] {
        if (SplashController::splashFinished && !marloMenu->IsShown() && !exitFlowRunning) StartRoutine(FollowToMenu());
    });
}

void MarloVRFlow::Update() {
    if (marloMenu->IsShown() && XRManager::vrActive && !IsSwitching()) XRManager::The().StopXR();
}

// Entering a tour.

void MarloVRFlow::BeginEntryFlow(const std::string& address) {
    if (address.empty()) return Log::Error("[MarloVRFlow BeginEntryFlow] No tour url received");
    if (entryRunning) return Log::Info("[MarloVRFlow BeginEntryFlow] Entry already running, ignored");
    if (!marloMenu->IsShown()) return Log::Info("[MarloVRFlow BeginEntryFlow] The menu is not on show, ignored");
    Log::Info("[MarloVRFlow BeginEntryFlow] Starting tour in 2D Magic Window mode: {}", WithoutSecrets(address));
    entryRunning = true;
    marloMenu->HideWebMenu();
    FadeToBlack(0);
    StartRoutine(EnterTour(address));
}

Routine MarloVRFlow::EnterTour(std::string address) {
    co_await TurnScreen(Orientation::Landscape);
    entryRunning = false;
    if (exitFlowRunning || returnTo2DRunning) {
        Log::Info("[MarloVRFlow EnterTourRoutine] Exit flow started during entry, tour start dropped");
        co_return;
    }
    Navigator::Get().StartTour(Address::OfTour(address), TourType::Storage, true);
    // If the tour was refused, the player is still in the menu.
    if (StateManager::IsMenu()) BeginExitFlow();
}

// Leaving a tour.

void MarloVRFlow::HandleBackButton() {
    if (LumoraConfig::Get().buildForBrand != XRDeviceBrand::Cardboard) return WayOut::ExitIsolatedOrToggleMenu();
    if (!SplashController::splashFinished || marloMenu->IsShown() || entryRunning || XRManager::vrActive ||
        IsSwitching() || GuidedSession::Get().Status().locked)
        return;
    auto* browser = WebViewHolder::Instance();
    if (DialogManager::GoBack()) return;
    if (Object* screen = PreloadScreen())
        screen->SetActive(false);
    else if (browser && browser->IsOpen())
        browser->HideWebView();
    else if (NodeState::mediaPlayingIsolated && NodeState::mediaPlayingIsolatedObj)
        WayOut::CloseIsolatedMedia();
    else
        BeginExitFlow();
}

void MarloVRFlow::BeginExitFlow() {
    if (exitFlowRunning) return Log::Info("[MarloVRFlow BeginExitFlow] Exit flow already running, ignored");
    if (IsSwitching()) return Log::Info("[MarloVRFlow BeginExitFlow] XR mode-switch in progress, ignored");
    exitFlowRunning = true;
    if (XRManager::vrActive)
        exitDialogRoutine = StartRoutine(LeaveVR());
    else
        StartRoutine(ReturnTo2D());
}

Routine MarloVRFlow::FollowToMenu() {
    // The component that has opened the menu finishes first.
    co_await NextFrame();
    co_await Until([] { return !IsSwitching(); });
    if (StateManager::IsMenu() && !marloMenu->IsShown() && !exitFlowRunning) BeginExitFlow();
}

Routine MarloVRFlow::LeaveVR() {
    Dialogs::Get().ShowDialog(EXIT_DIALOG, LanguageTools::GetTranslation("ExitVR/Title"),
                              LanguageTools::GetTranslation("ExitVR/Text"));
    co_await Seconds(exitDialogSeconds);
    exitDialogRoutine = {};
    Dialogs::Get().CloseDialog(EXIT_DIALOG);
    FadeToBlack(0);
    co_await Until([] { return !IsSwitching(); }, LOAD_GATE_TIMEOUT);
    if (XRManager::vrActive) XRManager::The().ToggleVR();
    // OnExitedXR starts the way back to the menu, except if the headset was already left or can't be left.
    co_await Until([this] { return returnTo2DRunning || !exitFlowRunning || !(XRManager::vrActive || IsSwitching()); },
                   LOAD_GATE_TIMEOUT + 1);
    if (exitFlowRunning && !returnTo2DRunning) StartRoutine(ReturnTo2D());
}

void MarloVRFlow::OnExitedXR() {
    if (!SplashController::splashFinished || returnTo2DRunning) return;
    if (exitDialogRoutine.Running()) {
        exitDialogRoutine.Stop();
        Dialogs::Get().CloseDialog(EXIT_DIALOG);
    }
    if (marloMenu->IsShown()) {
        exitFlowRunning = false;
        marloMenu->ShowWebMenu(); // turns the phone upright again
    } else if (exitFlowRunning) {
        StartRoutine(ReturnTo2D());
    } else { // the viewer took the phone out of the headset but keeps watching the tour
        XRManager::The().SetCameraFov(-1, -1, true);
    }
}

Routine MarloVRFlow::ReturnTo2D() {
    returnTo2DRunning = true;
    Log::Info("[MarloVRFlow ReturnTo2DRoutine] Returning to 2D web menu");
    FadeToBlack(0);
    if (Object* screen = PreloadScreen()) screen->SetActive(false);
    if (StateManager::IsLoadingTourXml()) TourManager::The().CallOffLoading();
    auto settled = [] {
        return StateManager::tourLoadPhase == TourLoadPhase::Idle && !NodeState::nodesLoading &&
               !SkinLoadState::skinLoading;
    };
    co_await Until(settled, LOAD_GATE_TIMEOUT);
    // If a node was opened in the meantime, it has faded the view in. Make it black again.
    FadeToBlack(0);
    Navigator::Get().ShowMenu(false);
    LoadTourData::ResetTour();
    co_await TurnScreen(Orientation::Portrait);
    marloMenu->ShowWebMenu();
    FadeFromBlack(0.5f);
    exitFlowRunning = returnTo2DRunning = false;
}

} // namespace lumora
