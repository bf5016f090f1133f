#include "session/CameraSync.h"

#include "engine/base/Log.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/World.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StateManager.h"
#include "learning/quiz/QuizManager.h"
#include "session/RemoteControl.h"
#include "session/mirroring/SyncStateManager.h"
#include "state/tour/NodeState.h"
#include "ui/widgets/VRButton.h"
#include "ui/widgets/VRToggle.h"

namespace lumora {

namespace {

bool IsForPage(const LiveView::LiveClick& click) { return click.component == "WebView"; }

Object* TargetOf(const LiveView::LiveClick& click) {
    return IsForPage(click) ? World::Get().Find("WebViewHolder") : World::Get().FindByPath(click.target);
}

/// Whether a tour or a place is still being loaded.
bool IsOnTheWay() { return !NodeState::nodeToLoad.empty() || StateManager::tourLoadPhase != TourLoadPhase::Idle; }

/// Whether a guide decides what is open here. A user whom this device only watches is asked for that once the place
/// stands: clicks from before would count twice.
bool IsLed() {
    SessionStatus session = GuidedSession::Get().Status();
    return session.joined && session.locked && !session.viewing;
}

/// Empty when the user has gone.
std::string PlaceOf(uint32_t id) {
    const PlayerScript* user = RemoteControl::The().GetPlayerScript(id);
    return user ? user->tourNodePan->TourNode() : "";
}

/// Whether a click is shared. Clicks on buttons and switches that are not shared belong to this user alone: a watched
/// visitor must not lead by the guide's buttons, nor change other users' settings.
bool IsShared(const Object& target, std::string_view component) {
    auto* button = component == "VRButton" ? target.Get<VRButton>() : nullptr;
    auto* toggle = component == "VRToggle" ? target.Get<VRToggle>() : nullptr;
    return (!button || button->sendToRemote) && (!toggle || toggle->sendToRemote);
}

} // namespace

void CameraSync::Awake() {
    Claim(*this);
    // Behind its message stands the menu, which what the guide has clicked since must not close.
    EventManager::onTourFailed.Add(*this, [this](auto&) { ForgetWaiting(); });
}

void CameraSync::SendClick(std::string_view desc, std::string_view target, std::string_view component,
                           std::string_view method, std::string_view parameters) {
    if (LiveView::isAvailable) LiveView::The().SendClick(desc, target, component, method, parameters);
}

void CameraSync::ReceiveClick(const LiveView::LiveClick& click) {
    // This helps those whose place does not come, and nothing that was clicked before counts any more.
    if (click.method == "RestartTour") {
        ForgetWaiting();
        return Perform(click);
    }
    // What the guide had open before the click comes first, and so does the first look of the tour's interface.
    auto& states = SyncStateManager::The();
    bool changesFirstLook = states.AwaitsBeginning() && click.component == "SkinElement";
    bool isEarly = IsOnTheWay() && (states.HoldsStates() || changesFirstLook || !TargetOf(click));
    bool waits = !waiting.empty() || isEarly;
    if (!waits || !IsLed() || click.IsReport()) return Perform(click);
    waiting.push_back({click, PlaceOf(click.fromPlayerId)});
    if (!catchingUp.Running()) catchingUp = StartRoutine(CatchUp());
}

Routine CameraSync::CatchUp() {
    // Clicks that are closer together would be double clicks, or not all count.
    constexpr double pause = 0.6;
    auto isOver = [](const WaitingClick& one) { return !IsLed() || PlaceOf(one.click.fromPlayerId) != one.place; };
    while (true) {
        co_await Until([] { return !IsOnTheWay(); });
        std::erase_if(waiting, isOver);
        if (waiting.empty()) co_return;
        WaitingClick next = std::move(waiting.front());
        waiting.pop_front();
        Perform(next.click);
        co_await Seconds(pause);
    }
}

void CameraSync::Perform(const LiveView::LiveClick& click) {
    // The parameters may contain text that a user has typed, so they are not logged.
    std::string what = fmt::format("{} {} {} {}", click.description, click.target, click.component, click.method);
    Object* target = TargetOf(click);
    // Reports come each second, also while their object has yet to open here.
    if (!target && click.IsReport()) return;
    if (!target) return Log::Error("[CameraSync ReceiveClick] Clicked object not found: {}", what);
    if (!IsShared(*target, click.component))
        return Log::Warning("[CameraSync ReceiveClick] Only its own user may click it: {}", what);
    if (!click.IsReport()) Log::Info("[CameraSync ReceiveClick] {}", what);
    std::string component = IsForPage(click) ? "WebViewHolder" : click.component;
    Repeat([&] { MethodTable::Repeat(*target, component, click.method, click.parameters); });
}

void CameraSync::Repeat(const std::function<void()>& action) {
    // The clicks that another device's click causes here must not be sent back or to others.
    GuidedSession::Unsent repeated(GuidedSession::Reach::Repeated);
    auto* quiz = QuizManager::Instance();
    Guarded("CameraSync.Repeat", [&] { quiz ? quiz->Imitate(action) : action(); });
}

} // namespace lumora
