#include "xr/pointing/GazeControl.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/World.h"
#include "engine/ui/Button.h"
#include "engine/web/WebView.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ClickTarget.h"
#include "xr/pointing/ControllerHandler.h"
#include "xr/pointing/NearButton.h"

#include <algorithm>

namespace lumora {

namespace {

constexpr float usualTimeout = 2;
/// How far a steady look wanders, in degrees.
constexpr float steady = 1.5f;
/// What shows only under a pointer is there this many frames after the look, and leaves with it.
constexpr size_t framesToShow = 4;

/// Sends down, up and click to the object that was hit. The gaze stays there, so nothing is entered or left.
void Click(const PointerHit& hit) {
    PointerEvent event{.pointer = PointerId::Gaze, .hit = hit, .source = ControllerHandler::activeController};
    if (Camera* camera = Camera::Main()) {
        event.position = event.pressPosition = camera->WorldToScreen(hit.point);
        glm::vec3 eye = camera->GetObject().Position();
        event.ray = {eye, Normalised(hit.point - eye)};
    }
    for (auto send : {&Pointers::SendDown, &Pointers::SendUp, &Pointers::SendClick})
        if (hit.object) (Pointers::Get().*send)(*hit.object, event);
}

void ClickUnderGaze() {
    if (auto hit = Pointers::Get().Under(PointerId::Gaze)) Click(*hit);
}

glm::vec3 Ahead() { return Camera::Main() ? Camera::Main()->GetObject().Forward() : glm::vec3(0); }
bool IsAhead(glm::vec3 way) { return glm::dot(way, Ahead()) >= std::cos(glm::radians(steady)); }

bool IsPage(const PointerHit& hit) { return hit.object && hit.object->Get<WebView>(); }

/// What a look at this point would click: a page, or what answers clicks there; nothing where a dialog or a lock keeps
/// pointers away.
Object* Clicked(const PointerHit& hit) {
    if (!IsPage(hit)) return ClickTarget(PointerId::Gaze, hit);
    auto& filter = Pointers::Get().filter;
    return !filter || filter({.pointer = PointerId::Gaze, .hit = hit}) ? hit.object.Get() : nullptr;
}

} // namespace

void GazeControl::Awake() {
    if (!Claim(*this)) return;
    timeout = usualTimeout;
    DisableGaze();
    // Before anything turns the view in this frame.
    afterPointers = World::Get().At(
        Stage::Pointers, [this] { FollowGaze(); }, 1);
}

void GazeControl::Start() {
    preferences.gazeTimer.Follow(*this, [](float seconds) { timeout = seconds > 0 ? seconds : usualTimeout; });
    // After a change of the view, counting begins anew: the user was looking at something else before.
    SplashController::onSplashScreenFinished.Add(*this, ResetGaze);
    StateManager::appState.onChanged.Add(*this, [](auto, auto) { ResetGaze(); });
    StateManager::fadeState.onChanged.Add(*this, [](auto, FadeState now) {
        if (now == FadeState::FadingToBlack || now == FadeState::Black) ResetGaze();
    });
}

void GazeControl::OnDestroy() {
    afterPointers.End();
    if (!Instance()) DisableGaze();
}

void GazeControl::EnableGaze(bool useTimer) {
    ResetGaze();
    lastWays.clear();
    restingWay.reset();
    gazeActive = true;
    timerActive = useTimer;
}

void GazeControl::ExpectAnotherLook() { lastWays.assign(framesToShow, Ahead()); }

void GazeControl::DisableGaze() {
    ResetGaze();
    gazeActive = timerActive = false;
}

void GazeControl::SetGazeObject(Object& object, std::string_view path, Ring* customLoader, std::function<void()> action,
                                float overrideTimeout) {
    if (!gazeActive) return;
    std::string fullPath = path.empty() ? object.ScenePath() : std::string(path);
    if (gazeObject != &object || gazeObjectPath != fullPath) {
        ResetGaze();
        gazeObject = object;
        gazeObjectPath = std::move(fullPath);
    }
    auto& colours = Customization::Get().colorSettings;
    if (auto& reticle = ControllerHandler::activeLoader)
        reticle->SetTint(object.Get<Button>() ? colours.uiButtonLoaderColor : colours.mainColor);
    if (gazeCustomLoader) gazeCustomLoader->SetFill(0);
    gazeCustomLoader = customLoader;
    gazeAction = std::move(action);
    gazeStart = Time::Now();
    gazeTime = gazeFill = 0;
    customTimeout = overrideTimeout;
    announced = true;
    if (!timerActive) OverrideProgress(object, 1);
}

void GazeControl::ResetGaze() {
    gazeTime = gazeStart = gazeFill = 0;
    ShowProgress();
    gazeObject = nullptr;
    gazeObjectPath.clear();
    gazeCustomLoader = nullptr;
    gazeAction = {};
    gazeOverride = customTimeout = -1;
    announced = false;
}

float GazeControl::GazeProgress(const Object& object) { return gazeObject == &object ? gazeFill : 0; }

void GazeControl::OverrideProgress(const Object& object, float progress) {
    if (gazeObject != &object)
        return Log::Warning("[GazeControl OverrideGazeProgress] Object not active: {}", object.ScenePath());
    gazeOverride = progress;
    gazeFill = std::clamp(progress, 0.0f, 1.0f);
    ShowProgress();
}

void GazeControl::Update() {
    if (!gazeActive) return;
    if (InputHelper::GamepadButtonSouthDown() && !gazeObject) ControllerButtons::EmptyClick();
    if (timerActive) UpdateLoader();
}

void GazeControl::FollowGaze() {
    auto hit = gazeActive ? Pointers::Get().Under(PointerId::Gaze) : std::nullopt;
    Ref<Object> now = hit ? Clicked(*hit) : nullptr;
    bool onPage = now && IsPage(*hit), changed = std::exchange(target, now) != now;
    bool gone = !gazeObjectPath.empty() && !(gazeObject && gazeObject->ActiveInScene());
    bool moved = (changed && !announced) || (onPage && HasLeftSpot(*hit));
    if (changed)
        restingWay = now && CameByItself(*now) ? std::optional(lastWays.back()) : std::nullopt;
    else if (restingWay && (onPage || announced) && !IsAhead(*restingWay))
        restingWay.reset();
    if (gone || moved) ResetGaze();
    if (moved && target) SetGazeObject(*target, {}, nullptr, onPage ? SimulateClickAtCenterOfView : ClickUnderGaze);
    announced = false;
    // In a window, a look never reaches the message that tells that looks click now. What lies behind it was there
    // before.
    bool begins = lastWays.size() < framesToShow && !XRManager::vrActive;
    if (begins && ControllerHandler::messageShown) return lastWays.clear();
    if (lastWays.size() == framesToShow) lastWays.erase(lastWays.begin());
    lastWays.push_back(Ahead());
}

bool GazeControl::CameByItself(const Object& object) {
    auto met = [&](glm::vec3 way) {
        Ray before{Camera::Main()->GetObject().Position(), way};
        before.direction = TowardsNearButton(before, PointerId::Gaze);
        auto hits = Pointers::Get().AllAlong(before);
        return !hits.empty() && Clicked(hits.front()) == &object;
    };
    return Camera::Main() && lastWays.size() == framesToShow && std::ranges::all_of(lastWays, met);
}

/// A page is one object with many buttons, so the spot counts.
bool GazeControl::HasLeftSpot(const PointerHit& page) {
    float away = glm::distance(page.object->ToWorld(spot), page.point);
    if (away <= page.distance * std::tan(glm::radians(steady))) return false;
    spot = page.object->ToLocal(page.point);
    return true;
}

void GazeControl::SimulateClickAtCenterOfView() {
    Camera* camera = Camera::Main();
    if (!camera) return;
    const Object& eye = camera->GetObject();
    auto hits = Pointers::Get().AllAt(camera->WorldToScreen(eye.Position() + eye.Forward()));
    if (hits.empty() || !IsPage(hits.front())) return;
    Click(hits.front());
    // A page may change its size for what was clicked: then another spot of it lies under the same look.
    restingWay = Ahead();
}

void GazeControl::UpdateLoader() {
    if (!gazeObject || gazeOverride != -1 || restingWay) return;
    gazeTime += Time::Delta();
    float needed = customTimeout >= 0 ? customTimeout : timeout;
    gazeFill = gazeTime >= needed ? 1 : float(gazeTime / needed);
    ShowProgress();
    if (gazeTime >= needed && gazeAction) GazeClick();
}

void GazeControl::ShowProgress() {
    if (auto& reticle = ControllerHandler::activeLoader) reticle->SetFill(gazeCustomLoader ? 0 : gazeFill);
    if (gazeCustomLoader) gazeCustomLoader->SetFill(gazeFill);
}

void GazeControl::GazeClick() {
    Perform();
    ResetGaze();
}

void GazeControl::GazeClickKeepFocus() {
    if (!Perform()) return;
    gazeStart = Time::Now();
    ResetTimer();
}

/// Runs the gaze's action. A user who watches another one sees that user's ring fill, but clicks nothing.
bool GazeControl::Perform() {
    if (!gazeAction || GuidedSession::Get().Status().viewing) return false;
    Log::Info("X [GazeControl GazeClick] Gaze clicked: {}", gazeObjectPath);
    onClick();
    // The action is copied, since it may reset the gaze.
    Guarded("[GazeControl GazeClick]", std::function(gazeAction));
    return true;
}

} // namespace lumora
