#include "session/mirroring/SyncStateManager.h"

#include "engine/base/Log.h"
#include "foundation/ports/EventManager.h"
#include "foundation/values/ScenePaths.h"
#include "hotspots/HotspotVR.h"
#include "learning/quiz/QuizManager.h"
#include "scripts/ElementControl.h"
#include "session/CameraSync.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"

namespace lumora {

static constexpr std::string_view requestAll = "RequestAll";

template <class T> static bool Set(Object& object, const SyncStateManager::StateMessage& message) {
    if (message.stateType != ComponentType::Of<T>().name) return false;
    if (T* component = object.Get<T>()) component->SetState(message.stateString);
    return true;
}

void SyncStateManager::Awake() {
    if (!Claim(*this)) return;
    manager.ReceiveOnClient<StateMessage>([this](const StateMessage& message) {
        if (message.stateType != requestAll || !localPlayer) return;
        answering.Stop(); // a newer question is answered completely anyway
        answering = StartRoutine(SendLocalState());
    });
    manager.ReceiveOnServer<StateMessage>([this](auto& from, auto& message) { Apply(from, message); });
    EventManager::onTourExtrasLoaded.Add(*this, [this](auto&, auto&) {
        if (LiveView::isAvailable && LiveView::Instance()->viewingPlayer)
            RequestStateFromPlayer(*LiveView::Instance()->viewingPlayer);
    });
}

void SyncStateManager::RequestStateFromPlayer(const PlayerScript& player) {
    if (player.Owner()) manager.SendTo(*player.Owner(), StateMessage{.stateType = std::string(requestAll)});
}

Routine SyncStateManager::SendLocalState() {
    co_await Until([] { return NodeState::extrasLoaded; });
    for (auto* hotspot : NodeObjects::All<HotspotVR>()) Send(*hotspot, hotspot->GetState());
    for (auto* element : NodeObjects::All<ElementControl>()) Send(*element, element->GetState());
    if (auto* quiz = QuizManager::Instance()) Send(*quiz, quiz->GetState());
}

void SyncStateManager::Send(const Component& component, std::string state) const {
    if (localPlayer)
        manager.SendToServer(StateMessage{.fromPlayerId = localPlayer->Id(),
                                          .objectName = component.GetObject().ScenePath(),
                                          .stateType = std::string(component.Type().name),
                                          .stateString = std::move(state)});
}

void SyncStateManager::Apply(const Connection& from, const StateMessage& message) const {
    PlayerScript* viewed = LiveView::Instance()->viewingPlayer.Get();
    if (!viewed || viewed->Owner() != &from || viewed->Id() != message.fromPlayerId) return;
    Object* object = GetGameObjectByPath(message.objectName);
    if (!object) return;
    CameraSync::Instance()->Repeat([&] {
        if (!Set<HotspotVR>(*object, message) && !Set<ElementControl>(*object, message) &&
            !Set<QuizManager>(*object, message))
            Log::Warning("[SyncStateManager] No state of this kind is known: {}", message.stateType);
    });
}

} // namespace lumora
