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
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/HotspotMenu.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

constexpr std::string_view requestAll = "RequestAll";
// States that older devices don't know.
constexpr std::string_view partOfQuiz = "QuizSnapshot", openQuestion = "QuestionFlow", elementLook = "SkinElement",
                           tourMenu = "TourManager";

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

/// The view of a mark's question is made when the question first opens.
QuestionFlow* QuestionOf(Object& object) {
    if (auto* view = object.Get<QuestionFlow>()) return view;
    return object.Get<HotspotVR>() ? &object.Add<QuestionHandler>() : nullptr;
}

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
        if (message.stateType != requestAll || !localPlayer) return;
        answering.Stop(); // a newer question is answered completely anyway
        answering = StartRoutine(SendLocalState());
    });
    manager.ReceiveOnServer<StateMessage>([this](auto& from, auto& message) { Apply(from, message); });
    EventManager::onTourExtrasLoaded.Add(*this, [this](auto&, auto&) {
        beginning.Note();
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
    if (auto* quiz = QuizManager::Instance()) quiz->PutAside();
}

void SyncStateManager::Clear() {
    CameraSync::The().Repeat([this] {
        TourManager::The().CloseAllButSkin();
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
    });
}

void SyncStateManager::Apply(const Connection& from, const StateMessage& message) {
    PlayerScript* viewed = LiveView::The().viewingPlayer.Get();
    if (!viewed || viewed->Owner() != &from || viewed->Id() != message.fromPlayerId) return;
    asked.reset();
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

// On the viewed user's device.

/// A mark's click may run scripts, so what they could change comes after the marks.
Routine SyncStateManager::SendLocalState() {
    co_await Until([] { return NodeState::extrasLoaded; });
    for (auto* hotspot : NodeObjects::All<HotspotVR>()) SendStateOf(*hotspot);
    for (auto* element : NodeObjects::All<ElementControl>()) SendStateOf(*element);
    for (auto* medium : NodeObjects::All<MediaOverlay>()) SendStateOf(*medium); // the marks have opened some of them
    auto* quiz = QuizManager::Instance();
    if (quiz)
        for (auto& part : quiz->WriteParts()) Send(quiz->GetObject().ScenePath(), partOfQuiz, std::move(part));
    for (auto& [path, changes] : beginning.ChangesSince()) Send(path, elementLook, changes);
    if (auto* question = quiz ? dynamic_cast<QuestionFlow*>(quiz->ActiveView()) : nullptr)
        Send(question->GetObject().ScenePath(), openQuestion, question->GetState());
    if (auto* tours = TourManager::Instance(); tours && tours->IsTourDialogOpen()) {
        const HotspotMenu* menu = TourMenu();
        Send(tours->GetObject().ScenePath(), tourMenu, WriteJson(Json{{"page", menu ? menu->CurrentPage() : 0}}));
    }
    if (quiz) SendStateOf(*quiz);
}

void SyncStateManager::Send(std::string objectName, std::string_view type, std::string state) const {
    // A single text of a tour may be that long. The others are more important than this one.
    constexpr size_t longest = 60'000;
    if (localPlayer && state.size() < longest)
        manager.SendToServer(StateMessage{.fromPlayerId = localPlayer->Id(),
                                          .objectName = std::move(objectName),
                                          .stateType = std::string(type),
                                          .stateString = std::move(state)});
}

} // namespace lumora
