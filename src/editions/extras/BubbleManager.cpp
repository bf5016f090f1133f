#include "editions/extras/BubbleManager.h"

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/graphics/Collider.h"
#include "engine/scene/Tween.h"
#include "hotspots/MeshPointerHandler.h"
#include "panorama/decor/Particles.h"

namespace lumora {

void BubbleManager::Awake() {
    if (!Claim(*this)) return;
    emitter = Object::CreateInactive("Bubbles", &GetObject());
    emitter->Add<Particles>(Particles::Kind::Bubbles);
    if (!playBubbleSound) return;
    bubbleAudio = GetObject().Add<SoundSource>();
    bubbleAudio->SetLoop(true);
    bubbleAudio->Open((Folders::Assets() / "sounds/bubbles.wav").string());
}

void BubbleManager::ShowBubbles(Object& target, float timeout) {
    Log::Info("[BubbleManager ShowBubbles] Showing bubbles for: {}", target.Name());
    followTarget = target;
    endTime = Time::Now() + (timeout == -1 ? bubbleTimeout : timeout);
    emitter->SetPosition(target.Position());
    emitter->SetActive(true);
    if (!bubbleAudio) return;
    Tween::Stop(*this, "volume");
    bubbleAudio->SetVolume(bubbleVolume);
    bubbleAudio->Stop();
    bubbleAudio->Play();
}

void BubbleManager::Update() {
    if (!emitter->Active()) return;
    if (Time::Now() > endTime) return Stop();
    if (followTarget) emitter->SetPosition(followTarget->Position());
}

void BubbleManager::Stop() {
    Log::Info("[BubbleManager Update] Timeout reached, stopping bubbles.");
    emitter->SetActive(false);
    emitter->SetLocalPosition(glm::vec3(0));
    if (!bubbleAudio) return;
    Tween::Float(*this, "volume", bubbleAudio->Volume(), 0, {.seconds = 0.5f, .done = [this] { bubbleAudio->Stop(); }},
                 [this](float volume) { bubbleAudio->SetVolume(volume); });
}

void FishBubbles::Start() {
    if (!Get<Collider>()) GetObject().Add<SphereCollider>().radius = radius;
    GetObject().GetOrAdd<MeshPointerHandler>().onPointerClick.Add(*this, [this] { Activated(); });
}

void FishBubbles::Activated() {
    Log::Warning("[FishBubbles Activated] For: {}", GetObject().Name());
    const auto& children = GetObject().Children();
    if (auto* bubbles = BubbleManager::Instance())
        bubbles->ShowBubbles(children.empty() ? GetObject() : *children.front());
}

} // namespace lumora
