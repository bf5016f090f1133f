#include "session/mirroring/SyncStateManager.h"

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "foundation/ports/EventManager.h"
#include "foundation/values/ScenePaths.h"
#include "hotspots/HotspotVR.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/dialog/QuestionHandler.h"
#include "media/overlays/MediaOverlay.h"
#include "scripts/ElementControl.h"
#include "session/CameraSync.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "tour/TourManager.h"
#include "tour/WayOut.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/HotspotMenu.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

constexpr std::string_view requestAll = "RequestAll";
// States that older devices don't know.
constexpr std::string_view partOfQuiz = "QuizSnapshot", openQuestion = "QuestionFlow", elementLook = "SkinElement",
                           tourMenu = "TourManager";
// Comes before all that a newcomer gets.
constexpr std::string_view nothingOpen = "NothingOpen";

template <class T> bool Set(Object& object, const SyncStateManager::StateMessage& message) {
    if (message.stateType != ComponentType::Of<T>().name) return false;
    if (T* component = object.Get<T>()) component->SetState(message.stateString);
    return true;
}

/// The states of all things of a kind in this place, by their scene paths.
template <class T> std::map<std::string, std::string> StatesOf() {
    std::map<std::string, std::string> states;
    for (auto* component : NodeObjects::All<T>()) states[component->GetObject().ScenePath()] = component->GetState();
    return states;
}

template <class T> void Restore(const std::map<std::string, std::string>& states) {
    for (auto& [path, state] : states)
        if (Object* object = GetGameObjectByPath(path))
            if (auto* component = object->Get<T>()) component->SetState(state);
}

/// Null while none is open.
QuestionFlow* OpenQuestion() {
    auto* quiz = QuizManager::Instance();
    return quiz ? dynamic_cast<QuestionFlow*>(quiz->ActiveView()) : nullptr;
}

/// The view of a mark's question is made when the question first opens.
QuestionFlow* QuestionOf(Object& object) {
    if (auto* view = object.Get<QuestionFlow>()) return view;
    return object.Get<HotspotVR>() ? &object.Add<QuestionHandler>() : nullptr;
}

/// Whether the present place is complete.
bool PlaceStands() { return NodeState::extrasLoaded && NodeState::nodeToLoad.empty(); }

/// Null where an edition has a menu of its own.
HotspotMenu* TourMenu() {
    DialogPanel* panel = DialogManager::GetDialog("TourDialog");
    return panel ? panel->Get<HotspotMenu>() : nullptr;
}

void ShowTourMenu(std::string_view state) {
    TourManager::The().ShowTourDialog();
    int page = 0;
    auto json = ParseJson(state);
    if (HotspotMenu* menu = TourMenu(); menu && json && Fill(*json, "page", page)) menu->ShowPage(page);
}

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
    ownPanels = beginning.ChangesSince();
    ownMarks = StatesOf<HotspotVR>();
    ownMedia = StatesOf<MediaOverlay>();
    ownQuestion.clear();
    if (auto* question = OpenQuestion(); question && !question->IsAnswered())
        ownQuestion[question->GetObject().ScenePath()] = question->GetState();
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
        beginning.ShowAll(ownPanels);
        // Locked visitors still have it open, and nobody but their guide can close it.
        Restore<HotspotVR>(ownMarks);
        Restore<MediaOverlay>(ownMedia);
        for (auto& [path, state] : ownQuestion)
            if (Object* mark = GetGameObjectByPath(path))
                if (auto* question = QuestionOf(*mark)) question->SetState(state);
    });
}

void SyncStateManager::Apply(const Connection& from, const StateMessage& message) {
    PlayerScript* viewed = LiveView::The().viewingPlayer.Get();
    if (!viewed || viewed->Owner() != &from || viewed->Id() != message.fromPlayerId) return;
    asked.reset();
    Show(message);
}

void SyncStateManager::Show(const StateMessage& message) {
    Object* object = GetGameObjectByPath(message.objectName);
    if (!object) return;
    CameraSync::The().Repeat([&] {
        auto* quiz = object->Get<QuizManager>();
        auto* element = object->Get<SkinElement>();
        if (message.stateType == partOfQuiz && quiz)
            quiz->TakePart(message.stateString);
        else if (message.stateType == elementLook && element)
            beginning.Show(*element, message.stateString);
        else if (auto* question = message.stateType == openQuestion ? QuestionOf(*object) : nullptr)
            question->SetState(message.stateString);
        else if (message.stateType == tourMenu)
            ShowTourMenu(message.stateString);
        else if (!Set<HotspotVR>(*object, message) && !Set<ElementControl>(*object, message) &&
                 !Set<MediaOverlay>(*object, message) && !Set<QuizManager>(*object, message))
            Log::Warning("[SyncStateManager] No state of this kind is known: {}", message.stateType);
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

/// A mark's click may run scripts, so what they could change comes after the marks.
void SyncStateManager::SendState(const Connection* newcomer) const {
    if (newcomer) Send(newcomer, {}, nothingOpen);
    for (auto* hotspot : NodeObjects::All<HotspotVR>()) SendStateOf(newcomer, *hotspot);
    for (auto* element : NodeObjects::All<ElementControl>()) SendStateOf(newcomer, *element);
    // The marks have opened some of them.
    for (auto* medium : NodeObjects::All<MediaOverlay>()) SendStateOf(newcomer, *medium);
    auto* quiz = QuizManager::Instance();
    if (quiz)
        for (auto& part : newcomer ? beginning.ChangedVariables() : quiz->WriteParts())
            Send(newcomer, quiz->GetObject().ScenePath(), partOfQuiz, std::move(part));
    for (auto& [path, changes] : beginning.ChangesSince()) Send(newcomer, path, elementLook, changes);
    // Who comes after the answer has come too late for this question.
    if (auto* question = OpenQuestion(); question && !(newcomer && question->IsAnswered()))
        Send(newcomer, question->GetObject().ScenePath(), openQuestion, question->GetState());
    if (auto* tours = TourManager::Instance(); tours && tours->IsTourDialogOpen()) {
        const HotspotMenu* menu = TourMenu();
        Send(newcomer, tours->GetObject().ScenePath(), tourMenu,
             WriteJson(Json{{"page", menu ? menu->CurrentPage() : 0}}));
    }
    if (quiz && !newcomer) SendStateOf(newcomer, *quiz);
}

void SyncStateManager::Send(const Connection* newcomer, std::string objectName, std::string_view type,
                            std::string state) const {
    // A single text of a tour may be that long. The others are more important than this one.
    constexpr size_t longest = 60'000;
    if (!localPlayer || state.size() >= longest) return;
    StateMessage message{.fromPlayerId = localPlayer->Id(),
                         .objectName = std::move(objectName),
                         .stateType = std::string(type),
                         .stateString = std::move(state)};
    newcomer ? manager.SendTo(*newcomer, message) : manager.SendToServer(message);
}

} // namespace lumora
