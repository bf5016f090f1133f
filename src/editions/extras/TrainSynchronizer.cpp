#include "editions/extras/TrainSynchronizer.h"

#include "engine/base/Clock.h"
#include "session/joining/CustomNetworkManager.h"

namespace lumora {

/// Lower numbers belong to the session's own objects.
static constexpr uint32_t sceneNumber = 20;
/// Seconds between two messages.
static constexpr double interval = 1;

void TrainSynchronizer::Build(float trainSpeed) {
    auto* manager = CustomNetworkManager::Instance();
    if (!manager || Instance()) return;
    auto& shared = Object::Create("TrainSynchronizer").Add<TrainSynchronizer>();
    shared.trainSpeed = trainSpeed;
    manager->AddSceneObject(sceneNumber, shared);
}

void TrainSynchronizer::Update() {
    double now = Time::Now();
    if (!IsServer() || now <= lastChange + interval) return;
    float next = currentProgress + float(now - lastChange) * trainSpeed * 0.8f;
    currentProgress = next > maxProgress ? 0 : next;
    lastChange = now;
}

} // namespace lumora
