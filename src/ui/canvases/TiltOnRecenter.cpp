#include "ui/canvases/TiltOnRecenter.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/xr/Headset.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/preferences/Preferences.h"
#include "state/tour/NodeState.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/look/Look.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/devices/XRManager.h"

#include <cmath>

namespace lumora {

TiltOnRecenter& TiltOnRecenter::Build(const CameraRig& rig) {
    auto& self = rig.rig->Add<TiltOnRecenter>(rig);
    Rectangle& canvas = PanelCanvas::Create("RecenterScreen", Look::ScreenOrder::Splash);
    // The panel stays before the eyes wherever they look, even at the ceiling.
    canvas.Get<PanelCanvas>()->LockToHead();
    canvas.GetObject().Add<CanvasGroup>().blocksRays = false;
    Rectangle& panel = Look::AddPanelColumn("Panel", canvas, 480);
    Look::AddText("Title", panel, "Recenter/Title", Look::heading);
    self.recenterText = Look::AddText("Text", panel, {}, Look::text);
    self.recenterScreen = canvas.GetObject();
    self.recenterScreen->SetActive(false);
    return self;
}

void TiltOnRecenter::Start() {
    ControllerButtons::headsetWornEvent.Add(*this, [this] { HandleHMDMounted(); });
    XRManager::The().exitXREvent.Add(*this, [this] { ResetTilt(); });
    for (auto* each : {&preferences.allowTilt, &preferences.useTilt})
        each->onChange.Add(*this, [this](Scope) {
            if (!TiltWanted()) ResetTilt();
        });
}

void TiltOnRecenter::OnDestroy() { NodeState::currentRigTilt = 0; }

bool TiltOnRecenter::TiltWanted() { return preferences.allowTilt.Get() && preferences.useTilt.Get(); }

void TiltOnRecenter::HandleHMDMounted() {
    if (!SplashController::splashFinished || !TiltWanted()) return;
    Log::Info("[TiltOnRecenter HandleHMDMounted] Headset mounted, performing recenter");
    countdown.Stop();
    countdown = StartRoutine(ShowRecenterTimer());
}

Routine TiltOnRecenter::ShowRecenterTimer() {
    constexpr double recenterTimer = 5;
    recenterScreen->SetActive(true);
    for (double end = Time::Now() + recenterTimer; Time::Now() < end;) {
        std::string seconds = std::to_string(std::lround(end - Time::Now()));
        recenterText->SetText(LanguageTools::GetTranslation("Recenter/Text", {}, {seconds}));
        co_await NextFrame();
    }
    PerformRecenter();
    recenterScreen->SetActive(false);
}

void TiltOnRecenter::PerformRecenter() {
    Headset::Get().Recentre();
    float tilt = WrapSigned(-EulerAngles(rig.head->LocalRotation()).x);
    // With a head that is almost level, the rig stays upright and free to turn.
    SetTilt(std::abs(tilt) < 0.5f ? 0 : tilt);
    Log::Info("[TiltOnRecenter Update] Controller Recenter detected, new angle: {}", NodeState::currentRigTilt);
}

void TiltOnRecenter::ResetTilt() {
    countdown.Stop();
    recenterScreen->SetActive(false);
    if (NodeState::currentRigTilt == 0) return;
    Log::Info("[TiltOnRecenter ResetTilt] Tilt value reset from {} to 0", NodeState::currentRigTilt);
    SetTilt(0);
}

void TiltOnRecenter::SetTilt(float degrees) {
    NodeState::currentRigTilt = degrees;
    rig.rig->SetRotation(Euler(degrees, EulerAngles(rig.rig->Rotation()).y, 0));
}

} // namespace lumora
