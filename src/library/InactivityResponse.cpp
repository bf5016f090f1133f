#include "library/InactivityResponse.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/World.h"
#include "engine/video/VideoPlayer.h"
#include "engine/web/WebView.h"
#include "engine/xr/Headset.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "library/TourPackageManager.h"
#include "media/sound/AudioPlayerControl.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "tour/FirstTour.h"
#include "tour/FirstView.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

/// Whether a film or sound plays that will end by itself. An endless one says nothing about visitors.
bool AnythingPlays() {
    World& world = World::Get();
    return std::ranges::any_of(world.All<VideoPlayer>(),
                               [](VideoPlayer* film) {
                                   return film->IsPlaying() && !film->Loops() && std::isfinite(film->Duration());
                               }) ||
           std::ranges::any_of(
               world.All<AudioPlayerControl>(),
               [](AudioPlayerControl* sound) { return !sound->isBackground && sound->Source().PlaysToItsEnd(); }) ||
           std::ranges::any_of(world.All<WebView>(), [](WebView* view) { return view->Page().plays; });
}

/// Whether all may stay as it is, whoever comes next. Where the program starts with a tour that was named for that, the
/// menu is no beginning.
bool IsSpared() {
    SessionStatus session = GuidedSession::Get().Status();
    if (session.guide || session.following) return true;
    return StateManager::IsMenu() ? !FirstTour::IsNamed() : !StateManager::IsTour();
}

/// A headset whose user has no controllers.
bool HasOnlyGaze() {
    auto& controllers = Headset::Get().State().controllers;
    return XRManager::vrActive && !controllers.left && !controllers.right;
}

double Patience() { return 60 * preferences.inactivityTime.Get(); }

} // namespace

void InactivityResponse::Awake() {
    preferences.inactivityTimerEnabled.Follow(*this, [this](bool on) { SetEnabled(on); });
    gazeAtStart = preferences.gazeMode.Get();
    // What is chosen in the settings holds for everybody.
    preferences.keepGazeMode.onChange.Add(*this, [this](Scope) { gazeAtStart = preferences.gazeMode.Get(); });
    EventManager::onNextVisitor.Add(*this, [this](bool saidSo) {
        bool on = preferences.gazeMode.Get();
        // Whoever has said so by looking could click nothing from now on.
        if (on != gazeAtStart && !(on && saidSo && HasOnlyGaze())) preferences.gazeMode.SetForThisRun(gazeAtStart);
    });
}

void InactivityResponse::OnEnable() { lastUse = lastSign = Time::UnscaledNow(); }

void InactivityResponse::Update() {
    double now = Time::UnscaledNow();
    bool used = devices.Now(), stays = used || IsSpared();
    bool isTourComing = StateManager::IsTour() && !NodeState::tourLoaded;
    if (stays) lastVisit = now;
    if (stays || isTourComing) lastUse = lastSign = now;
    if (used && std::exchange(awaitsVisitor, false) && FirstView::Instance()) FirstView::The().ShowHintAgain();
    if (SomebodyListens()) lastSign = now;
    if (!(Patience() > 0) || now - lastSign < Patience()) return;
    Log::Info("[InactivityResponse] Nobody is there: starting again");
    lastSign = now;
    if (!beginning.Running()) beginning = StartRoutine(BeginAnew());
}

Routine InactivityResponse::BeginAnew() {
    constexpr double unpackingTakes = 60;
    auto nobodyCame = [self = Ref(this), visit = lastVisit] { return self && self->lastVisit == visit; };
    if (Ref packages = TourPackageManager::Instance()) {
        packages->LookForPackages(nobodyCame);
        co_await Until([packages] { return !packages || packages->unpackingFinished; }, unpackingTakes);
    }
    if (!nobodyCame()) co_return;
    awaitsVisitor = true;
    Navigator::Get().BeginAnew(nobodyCame);
}

/// Visitors who watch a film or listen sit still. Films that start each other without end are nobody's.
bool InactivityResponse::SomebodyListens() {
    bool played = std::exchange(playing, AnythingPlays());
    if (playing && !played) wanted = Time::UnscaledNow() - lastUse < Patience();
    return playing && wanted;
}

} // namespace lumora
