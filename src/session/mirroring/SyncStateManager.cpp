#include "session/mirroring/SyncStateManager.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/Quiz.h"
#include "learning/quiz/QuizManager.h"
#include "session/CameraSync.h"
#include "session/RemoteControl.h"
#include "session/WayToOthers.h"
#include "state/tour/NodeState.h"
#include "tour/TourManager.h"
#include "tour/WayOut.h"

namespace lumora {

namespace {

// Requests to a device: for all that its user has open, with the quiz, or for what somebody gets whom the user leads.
constexpr std::string_view requestAll = "RequestAll", requestForLed = "RequestForLed";
// Comes before all that a user gets who is led. It names the question that is open for all, and says how many seconds
// ago the tour was begun anew for all, if it was.
constexpr std::string_view nothingOpen = "NothingOpen";
// Says whether the viewed user reads the report of a quiz.
constexpr std::string_view reportShown = "QuizReporter";

/// Whether the present place is complete.
bool PlaceStands() { return NodeState::extrasLoaded && NodeState::nodeToLoad.empty(); }

/// Whether this user is still in a visit, or a quiz, that is older.
bool BeganBefore(WallTime classBegan) {
    constexpr std::chrono::seconds longestWay{10}; // of the click by which the others have begun anew
    WallTime began = TourState::currentTourStart;
    if (auto* quiz = QuizManager::Instance(); quiz && quiz->Clock().State() != QuizState::Idle)
        began = std::min(began, quiz->Clock().StartTimeUtc());
    return began + longestWay < classBegan;
}

} // namespace

void SyncStateManager::Awake() {
    if (!Claim(*this)) return;
    manager.ReceiveOnClient<StateMessage>([this](const StateMessage& message) {
        bool isRequest = message.stateType == requestAll || message.stateType == requestForLed;
        isRequest ? Answer(message) : CatchUp(message);
    });
    manager.ReceiveOnServer<StateMessage>([this](auto& from, auto& message) { Apply(from, message); });
    manager.ReceiveOnServer<LeadersState>([this](auto& from, auto& leaders) { HandOn(from, leaders); });
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) { tourIsNew = true; });
    EventManager::onTourExtrasLoaded.Add(*this, [this](auto&, auto&) {
        beginning.Note();
        beginning.NoteVariables();
        if (LiveView::isAvailable && LiveView::The().viewingPlayer)
            RequestStateFromPlayer(*LiveView::The().viewingPlayer);
        ShowEarlyOnes();
        if (std::exchange(tourIsNew, false) && manager.ServerActive())
            for (PlayerScript* user : RemoteControl::The().GetPlayers())
                if (user->isLockedBy) Welcome(*user);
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
    if (message.stateType == reportShown) {
        viewed->readsReport = !message.stateString.empty();
        return;
    }
    asked.reset();
    Show(message);
}

void SyncStateManager::Show(const StateMessage& message) {
    CameraSync::The().Repeat([&] {
        ShowState({message.objectName, message.stateType, message.stateString}, beginning);
    });
}

void SyncStateManager::Welcome(PlayerScript& user) {
    std::string guide = user.isLockedBy->Device();
    if (Lead& lead = leads[user.Device()]; lead.guide != guide) lead = {guide, Time::Real()};
    RoutineHandle& last = welcomes[user.Id()];
    last.Stop();
    last = StartRoutine(ShowWhatIsOpen(user));
    ViewLocked(user);
}

/// No click tells what a lock closes and opens on the device of the user whom the station views.
void SyncStateManager::ViewLocked(PlayerScript& user) {
    if (LiveView::The().viewingPlayer != &user) return;
    viewingAnew.Stop();
    viewingAnew = StartRoutine(ViewAnew(user));
}

Routine SyncStateManager::ViewAnew(Ref<PlayerScript> user) {
    constexpr double untilItStands = 1;
    co_await Seconds(untilItStands);
    if (user && LiveView::The().viewingPlayer == user) RequestStateFromPlayer(*user);
}

bool SyncStateManager::IsWithLeader(const PlayerScript& user) const {
    const PlayerScript& leader = *user.isLockedBy;
    bool concernsStation = leader.isHost || user.isHost;
    bool stands = !concernsStation || (PlaceStands() && !LiveView::The().IsAway());
    return stands && user.tourNodePan->IsSamePlace(*leader.tourNodePan);
}

Routine SyncStateManager::ShowWhatIsOpen(Ref<PlayerScript> user) {
    auto isTied = [user] { return user && user->isLockedBy && user->Owner(); };
    co_await NextFrame(); // by then, what the guide closes for the lock is closed
    co_await Until([=, this] { return !isTied() || IsWithLeader(*user); });
    if (isTied() && !user->isLockedBy->isHost) {
        // HandOn ends this wait. An older device does not answer: then other users get what is open here.
        constexpr double longestWay = 5;
        manager.SendTo(*user->isLockedBy->Owner(),
                       StateMessage{.fromPlayerId = user->Id(), .stateType = std::string(requestForLed)});
        co_await Seconds(longestWay);
        if (user && user->isHost) co_return;
    }
    if (!isTied()) co_return;
    SendState(StateReader::Led, [&](auto& message) { SendToLed(*user, message); });
}

void SyncStateManager::HandOn(const Connection& from, const LeadersState& leaders) {
    auto* user = manager.Find<PlayerScript>(leaders.forPlayerId);
    if (!user || !user->Owner() || !user->isLockedBy || user->isLockedBy->Owner() != &from) return;
    welcomes[user->Id()].Stop();
    SendToLed(*user, leaders.state);
    ViewLocked(*user);
}

void SyncStateManager::NoteNewBeginning(const PlayerScript& guide) {
    newBeginnings[{guide.Device(), guide.tourNodePan->TourXml}] = Time::Real();
}

void SyncStateManager::SendToLed(const PlayerScript& user, StateMessage message) const {
    const Lead& lead = leads.at(user.Device());
    auto anew = newBeginnings.find({lead.guide, user.tourNodePan->TourXml});
    // Whoever was led only later has a quiz of his own.
    if (message.stateType == nothingOpen && anew != newBeginnings.end() && anew->second > lead.since)
        message.stateString = WriteNumber(Time::Real() - anew->second);
    manager.SendTo(*user.Owner(), message);
}

// On the device of a user who is led.

void SyncStateManager::CatchUp(const StateMessage& message) {
    if (!localPlayer || !localPlayer->isLockedBy) return;
    if (message.stateType == nothingOpen) {
        early.clear();
        earlyPlace = localPlayer->isLockedBy->tourNodePan->TourNode();
        CameraSync::The().ForgetWaiting();
        auto secondsAgo = ReadNumber(message.stateString);
        classBegan.reset();
        constexpr double longestClass = 24 * 3600;
        if (secondsAgo && *secondsAgo >= 0 && *secondsAgo <= longestClass)
            classBegan = Time::Wall() -
                         std::chrono::duration_cast<WallTime::duration>(std::chrono::duration<double>(*secondsAgo));
    }
    early.push_back(message);
    if (PlaceStands()) ShowEarlyOnes();
}

void SyncStateManager::ShowEarlyOnes() {
    if (early.empty()) return;
    if (WayToOthers::The().OwnPlace().TourNode() != earlyPlace) return early.clear();
    // The rest comes once the tour stands again.
    if (classBegan && BeganBefore(*classBegan))
        return CameraSync::The().Repeat([] { TourManager::The().RestartTour(); });
    for (auto& message : std::exchange(early, {}))
        message.stateType == nothingOpen ? CloseAll(message.objectName) : Show(message);
}

/// In a question that is open for all, what this user has ticked stays.
void SyncStateManager::CloseAll(const std::string& exceptQuestion) {
    CameraSync::The().Repeat([&] {
        const Object* asking = Quiz::Get().AskingObject();
        if (asking && asking->ScenePath() != exceptQuestion) Quiz::Get().CloseQuestion();
        beginning.ShowFirstVariables();
    });
    Clear();
    CameraSync::The().Repeat([this] { beginning.FollowVariables(); });
}

// On the device whose state is asked for.

void SyncStateManager::TellWhetherReading(bool reads) const {
    if (localPlayer)
        manager.SendToServer(StateMessage{.fromPlayerId = localPlayer->Id(),
                                          .stateType = std::string(reportShown),
                                          .stateString = reads ? "shown" : ""});
}

void SyncStateManager::Answer(const StateMessage& request) {
    if (request.stateType == requestForLed) {
        StartRoutine(SendLocalState(StateReader::Led, [this, user = request.fromPlayerId](auto& message) {
            manager.SendToServer(LeadersState{user, message});
        }));
        return;
    }
    answering.Stop(); // a newer question is answered completely anyway
    answering =
        StartRoutine(SendLocalState(StateReader::Watcher, [this](auto& message) { manager.SendToServer(message); }));
}

/// A station that takes up a view again asks just before this user is there.
Routine SyncStateManager::SendLocalState(StateReader reader, Send send) {
    co_await Until([this] { return localPlayer && NodeState::extrasLoaded; });
    SendState(reader, send);
}

void SyncStateManager::SendState(StateReader reader, const Send& send) {
    // A single text of a tour may be that long. The others are more important than this one.
    constexpr size_t longest = 60'000;
    if (!localPlayer) return;
    bool isLed = reader == StateReader::Led;
    // A lock ties a whole class in the same frame.
    if (isLed && std::exchange(writtenForLed, Time::Frame()) != Time::Frame()) forLed = WriteStates(reader, beginning);
    if (isLed) send({.objectName = AskedQuestion(), .stateType = std::string(nothingOpen)});
    for (auto& state : isLed ? forLed : WriteStates(reader, beginning))
        if (state.text.size() < longest)
            send({.fromPlayerId = localPlayer->Id(),
                  .objectName = state.path,
                  .stateType = std::string(state.kind),
                  .stateString = state.text});
}

} // namespace lumora
