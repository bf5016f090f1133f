#include "media/models/ResetPosRot.h"

#include "engine/base/Clock.h"
#include "engine/base/Event.h"

namespace lumora {

void ResetPosRot::SetHome(glm::vec3 position, const glm::quat& rotation, float timer, float distance) {
    homePosition = position;
    homeRotation = rotation;
    resetPosition = resetRotation = true;
    resetTimer = timer;
    resetDistance = distance;
    if (auto* body = Get<RigidBody>()) homeGravity = body->useGravity;
    ReturnHome();
}

void ResetPosRot::OnSelectExit() {
    isHeld = false;
    floatingAfterHeld = true;
    lastHeld = lastHome = Time::Now();
}

void ResetPosRot::FixedUpdate() {
    if (isHeld || (!resetPosition && !resetRotation)) return;
    if (glm::distance(homePosition, GetObject().Position()) <= resetDistance) lastHome = Time::Now();
    if (Time::Now() - (floatingAfterHeld ? lastHeld : lastHome) > resetTimer) ReturnHome();
}

void ResetPosRot::ReturnHome() {
    if (resetPosition) GetObject().SetPosition(homePosition);
    if (resetRotation) GetObject().SetRotation(homeRotation);
    floatingAfterHeld = false;
    lastHome = Time::Now();
    freezing.Stop();
    auto* body = Get<RigidBody>();
    if (!body) return;
    body->useGravity = homeGravity;
    freezing = StartRoutine(FreezePosition(body));
}

Routine ResetPosRot::FreezePosition(Ref<RigidBody> body) {
    body->velocity = body->angularVelocity = glm::vec3(0);
    body->freezePosition = true;
    Subscription thawing([body] {
        if (body) body->freezePosition = false;
    });
    co_await Frames(3);
}

} // namespace lumora
