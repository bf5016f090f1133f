/*
 * Steers a Creature by distance and by clicks. Both components fetch or add the creature in Start
 * and compare distances in each Update. AnimalController switches the creature's behaviour and
 * target to follow somebody, while PiggyAIBehavior swaps only the current target and later puts
 * the old one back. Each keeps a flag for its present state, so that it acts on a change and not
 * in every frame.
 */
#include "editions/extras/AnimalController.h"

#include "engine/base/Log.h"
#include "engine/graphics/Collider.h"
#include "engine/scene/MethodTable.h"
#include "foundation/edition/Customization.h"
#include "hotspots/areas/MeshPointerHandler.h"

namespace lumora {

[[maybe_unused]] static const bool soundCanBeAskedFor = MethodTable::AddRepeatable<AnimalController>(
    "PlaySound", [](AnimalController& animal, auto) { animal.PlaySound(); });

void AnimalController::Start() {
    creature = GetObject().GetOrAdd<Creature>();
    if (!Get<Collider>()) {
        auto& shape = GetObject().Add<BoxCollider>();
        shape.centre = glm::vec3(0, 0.33f, 0.05f) * creature->size;
        shape.size = glm::vec3(0.4f, 0.66f, 0.95f) * creature->size;
    }
    GetObject().GetOrAdd<MeshPointerHandler>().onPointerClick.Add(*this, [this] { PlayEmote(); });
}

void AnimalController::Update() {
    if (!followTarget) return;
    // No walk is this long (in metres): the animal and its target are in different places of the scene, such as a tour
    // and the menu.
    constexpr float elsewhere = 500;
    float away = creature->DistanceTo(*followTarget);
    // Tested first, because such a distance also exceeds the far limit. Between the limits nothing
    // changes: with 2 and 5 metres, a follower at 3 metres keeps following until it is nearer than
    // 2, which prevents flickering at a single border.
    if (away > elsewhere)
        Follow(false);
    else if (away > followTargetFarDistance)
        Follow(true);
    else if (away < followTargetNearDistance)
        Follow(false);
}

void AnimalController::Follow(bool on) {
    // Returns if the state stays the same, so the creature's target and behaviour are written only
    // on a change.
    if (std::exchange(followingTarget, on) == on) return;
    creature->followerTarget = on ? followTarget : Ref<Object>();
    creature->behaviour = on ? Creature::Behaviour::Companion : Creature::Behaviour::Passive;
}

void AnimalController::PlayEmote() {
    const std::string& name = GetObject().Name();
    // A click during an emote brings no grunt either. With an emote ID of -1 the grunt below still
    // comes.
    if (creature->Emoting()) return Log::Error("[AnimalController PlayEmote] Already emoting, skipping: {}", name);
    if (emoteAnimationID >= 0) {
        Log::Info("[AnimalController PlayEmote] Playing emote for: {}", name);
        creature->PlayEmote(emoteAnimationID);
    }
    if (playAttackSound) creature->PlayAttackSound();
}

void AnimalController::PlaySound() {
    if (emoteSound.empty()) return;
    if (!emoteSource) {
        emoteSource = Object::Create("Voice", GetObject()).Add<SoundSource>();
        emoteSource->SetPlace(&GetObject());
        emoteSource->Open(Address::OfProgram("file://" + Customization::Get().File(emoteSound).string()));
    }
    emoteSource->Stop();
    emoteSource->Play();
}

void PiggyAIBehavior::Update() {
    if (!mommaPigTransform) return;
    float away = creature->DistanceTo(*mommaPigTransform);
    if (away > farMommaDistance && !isRunningToMomma) {
        // Saved only on the way into the run. Without the flag the next frame would save the
        // mother as the original target, and the young one would never return to what it did
        // before.
        originalTarget = creature->currentTarget;
        creature->currentTarget = mommaPigTransform;
        isRunningToMomma = true;
    } else if (isRunningToMomma && away < nearMommaDistance) {
        creature->currentTarget = originalTarget;
        isRunningToMomma = false;
    }
}

} // namespace lumora
