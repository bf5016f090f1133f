#include "session/mirroring/SyncStateManager.h"

#include "engine/base/Clock.h"
#include "foundation/ports/EventManager.h"
#include "learning/quiz/QuizManager.h"
#include "session/CameraSync.h"
#include "state/tour/NodeState.h"
#include "tour/WayOut.h"

namespace lumora {

namespace {

constexpr std::string_view requestAll = "RequestAll";
// Comes before all that a newcomer gets.
constexpr std::string_view nothingOpen = "NothingOpen";

/// Whether the present place is complete.
bool PlaceStands() { return NodeState::extrasLoaded && NodeState::nodeToLoad.empty(); }

} // namespace

void SyncStateManager::Awake() {
    if (!Claim(*this)) return;
    manager.ReceiveOnClient<StateMessage>([this](const StateMessage& message) {
        if (message.stateType != requestAll) return CatchUp(message);
        if (!localPlayer) return;
        answering.Stop(); // a newer question is answered completely anyway
        answering = StartRoutine(SendLocalState());
    });
    manager.ReceiveOnServer<StateMessage>([this](auto& from, auto& message) { Apply(from, message); });
    EventManager::onTourExtrasLoaded.Add(*this, [this](auto&, auto&) {
        beginning.Note();
        if (localPlayer && localPlayer->isHost) beginning.NoteVariables();
        if (LiveView::isAvailable && LiveView::The().viewingPlayer)
            RequestStateFromPlayer(*LiveView::The().viewingPlayer);
    });
}

// On the station.

void SyncStateManager::RequestStateFromPlayer(const PlayerScript& player) {
    if (!player.Owner()) return;
    Clear();
    asked = Time::Real();
    manager.SendTo(*player.Owner(), StateMessage{.stateType = std::string(requestAll)});
}

bool SyncStateManager::IsAwaitingState() const {
    // Not every device answers.
    constexpr double longestWay = 5;
    return asked && Time::Real() - *asked < longestWay;
}

void SyncStateManager::PutAside() {
    ownTour = TourState::tour;
    own = WriteStates(StateReader::Self, beginning);
    if (auto* quiz = QuizManager::Instance()) quiz->PutAside();
}

void SyncStateManager::Clear() {
    CameraSync::The().Repeat([this] {
        WayOut::CloseAllButSkin();
        if (auto* quiz = QuizManager::Instance()) quiz->ForgetWatched();
        beginning.ShowAll();
    });
}

void SyncStateManager::TakeBack() {
    asked.reset();
    Clear();
    CameraSync::The().Repeat([this] {
        if (auto* quiz = QuizManager::Instance()) quiz->TakeBack();
        if (!(ownTour == TourState::tour)) return;
        beginning.ShowAll(); // the own variables may have changed some
        // Locked visitors still have it open, and nobody but their guide can close it.
        for (auto& state : own) ShowState(state, beginning);
    });
}

void SyncStateManager::Apply(const Connection& from, const StateMessage& message) {
    PlayerScript* viewed = LiveView::The().viewingPlayer.Get();
    if (!viewed || viewed->Owner() != &from || viewed->Id() != message.fromPlayerId) return;
    asked.reset();
    Show(message);
}

void SyncStateManager::Show(const StateMessage& message) {
    CameraSync::The().Repeat([&] {
        ShowState({message.objectName, message.stateType, message.stateString}, beginning);
    });
}

Routine SyncStateManager::ShowWhatIsOpen(Ref<PlayerScript> newcomer) {
    auto isHere = [this, newcomer] {
        return localPlayer && PlaceStands() && !LiveView::The().IsAway() &&
               newcomer->tourNodePan->TourNode() == localPlayer->tourNodePan->TourNode();
    };
    co_await Until([=] { return !newcomer || !newcomer->isLockedBy || isHere(); });
    if (newcomer && newcomer->isLockedBy && newcomer->Owner()) SendState(newcomer->Owner());
}

// On the device of a user who has come while the others repeated a guide's clicks.

void SyncStateManager::CatchUp(const StateMessage& message) {
    if (!localPlayer || !localPlayer->isLockedBy || !PlaceStands()) return;
    if (message.stateType != nothingOpen) return Show(message);
    Clear();
    CameraSync::The().ForgetWaiting();
}

// On the viewed user's device, or for a newcomer.

Routine SyncStateManager::SendLocalState() {
    co_await Until([] { return NodeState::extrasLoaded; });
    SendState(nullptr);
}

void SyncStateManager::SendState(const Connection* newcomer) const {
    if (newcomer) Send(newcomer, {.kind = nothingOpen});
    for (auto& state : WriteStates(newcomer ? StateReader::Newcomer : StateReader::Watcher, beginning))
        Send(newcomer, state);
}

void SyncStateManager::Send(const Connection* newcomer, const ThingState& state) const {
    // A single text of a tour may be that long. The others are more important than this one.
    constexpr size_t longest = 60'000;
    if (!localPlayer || state.text.size() >= longest) return;
    StateMessage message{.fromPlayerId = localPlayer->Id(),
                         .objectName = state.path,
                         .stateType = std::string(state.kind),
                         .stateString = state.text};
    newcomer ? manager.SendTo(*newcomer, message) : manager.SendToServer(message);
}

} // namespace lumora
