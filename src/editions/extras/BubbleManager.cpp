/*
 * Runs one shared bubble emitter with an optional looping sound, and lets clicked objects ask for
 * it. ShowBubbles places the emitter and sets the end time; Update follows the target and ends the
 * show in two stages. FishBubbles reaches the manager through its singleton and does nothing when
 * there is none.
 */
#include "editions/extras/BubbleManager.h"

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/graphics/Collider.h"
#include "engine/scene/Tween.h"
#include "hotspots/areas/MeshPointerHandler.h"
#include "panorama/decor/Particles.h"

namespace lumora {

void BubbleManager::Awake() {
    if (!Claim(*this)) return;
    emitter = Object::CreateInactive("Bubbles", &GetObject());
    emitter->Add<Particles>(Particles::Kind::Bubbles);
    // bubbleAudio then stays empty, and ShowBubbles and Stop return before they touch it.
    if (!playBubbleSound) return;
    bubbleAudio = GetObject().Add<SoundSource>();
    bubbleAudio->SetLoop(true);
    bubbleAudio->Open(Address::OfProgram("file://" + (Folders::Assets() / "sounds/bubbles.wav").string()));
}

void BubbleManager::ShowBubbles(Object& target, float timeout) {
    Log::Info("[BubbleManager ShowBubbles] Showing bubbles for: {}", target.Name());
    followTarget = target;
    endTime = Time::Now() + (timeout == -1 ? bubbleTimeout : timeout);
    emitter->SetPosition(target.Position());
    // Clears the bubbles that are left over from last time.
    if (!std::exchange(isBubbling, true)) emitter->SetActive(false);
    emitter->SetActive(true);
    if (!bubbleAudio) return;
    // A fade from the last show may still run. It would lower the volume again and then stop the
    // new sound.
    Tween::Stop(*this, "volume");
    bubbleAudio->SetVolume(bubbleVolume);
    bubbleAudio->Stop();
    bubbleAudio->Play();
}

void BubbleManager::Update() {
    if (!emitter->Active()) return;
    if (followTarget) emitter->SetPosition(followTarget->Position());
    if (isBubbling && Time::Now() > endTime) Stop();
    // After the end no new bubbles appear, but the emitter stays on for the ascent so that the
    // last ones can finish rising. A call of ShowBubbles in this time starts afresh, because
    // isBubbling is already false.
    if (Time::Now() > endTime + Particles::ascent) emitter->SetActive(false);
}

void BubbleManager::Stop() {
    Log::Info("[BubbleManager Update] Timeout reached, stopping bubbles.");
    isBubbling = false;
    emitter->Get<Particles>()->End();
    if (!bubbleAudio) return;
    // Fades from the present volume within half a second and stops the loop only when it is
    // silent.
    Tween::Float(*this, "volume", bubbleAudio->Volume(), 0, {.seconds = 0.5f, .done = [this] { bubbleAudio->Stop(); }},
                 [this](float volume) { bubbleAudio->SetVolume(volume); });
}

void FishBubbles::Start() {
    // Clicks need a shape; one that the object already has is kept, and radius is then unused.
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
