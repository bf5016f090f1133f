/*
 * Carries a rigid body with the pointer that pressed on it. OnPointerDown stores the grip relative
 * to the hand, OnDrag keeps the screen position fresh, and each physics step steers the body
 * towards the place and rotation that follow from them. All of this rests on `hold`: while it is
 * empty, nothing moves. Each way of letting go ends in Release.
 */
#include "media/models/DragRigidBodyVR.h"

#include "engine/base/Clock.h"
#include "engine/pointers/Pointers.h"

namespace lumora {

void DragRigidBodyVR::Awake() { body = GetObject().GetOrAdd<RigidBody>(); }

void DragRigidBodyVR::OnPointerDown(PointerEvent& event) {
    // A click by code, or by looking, has no hand that could carry the body.
    bool carries = event.pointer > PointerId::Gaze && event.button == MouseButton::Left;
    // A body that is held already stays with its first pointer.
    if (hold || !body || !carries || !Camera::Main()) return;
    hold = Hold{.pointer = event.pointer, .position = event.position};
    if (event.pointer >= PointerId::FirstRay) hold->source = event.source;
    // HandRotation and HoldingRay read `hold`, so it must be filled, with its source, before this.
    glm::quat toHand = glm::inverse(HandRotation());
    hold->selectionDistance = glm::distance(HoldingRay().origin, event.hit.point);
    hold->grip = toHand * (body->Middle() - event.hit.point);
    hold->rotation = toHand * GetObject().Rotation();
    hold->usedGravity = std::exchange(body->useGravity, false);
    // The arrow keys now move the body, and do not turn the view.
    Pointers::Get().Select(&GetObject());
    onHeld(true);
}

void DragRigidBodyVR::OnDrag(PointerEvent& event) {
    if (hold && event.pointer == hold->pointer) hold->position = event.position;
}

void DragRigidBodyVR::OnPointerUp(PointerEvent& event) {
    if (hold && event.pointer == hold->pointer && event.button == MouseButton::Left) Release();
}

void DragRigidBodyVR::Release() {
    // Emptied first, so a second call, as from OnDisable after the button came up, does nothing.
    auto ended = std::exchange(hold, {});
    if (!ended || !body) return;
    body->useGravity = ended->usedGravity;
    // The selection may have moved elsewhere meanwhile, and is then left alone.
    if (Pointers::Exists() && Pointers::Get().Selected() == &GetObject()) Pointers::Get().Select(nullptr);
    onHeld(false);
}

Ray DragRigidBodyVR::HoldingRay() const {
    return hold->source ? Ray{hold->source->Position(), hold->source->Forward()}
                        : Camera::Main()->ScreenRay(hold->position);
}

glm::quat DragRigidBodyVR::HandRotation() const { return hold->source ? hold->source->Rotation() : Euler(0, 0, 0); }

void DragRigidBodyVR::FollowKeys() {
    constexpr float metresASecond = 6, degreesASecond = 60, nearest = 0.3f;
    auto step = float(Time::FixedStep);
    float farther = float(Input::Held(Key::Up) - Input::Held(Key::Down)) * metresASecond * step;
    // Pulling stops at 0.3 m. A body that was grabbed nearer, say at 0.2 m, keeps its distance and
    // is not pushed away.
    hold->selectionDistance = std::max(hold->selectionDistance + farther, std::min(hold->selectionDistance, nearest));
    // Multiplied from the left, the turn goes about the hand's upward axis, not the body's own.
    hold->rotation =
        Euler(0, float(Input::Held(Key::Right) - Input::Held(Key::Left)) * degreesASecond * step, 0) * hold->rotation;
}

void DragRigidBodyVR::FixedUpdate() {
    constexpr float fastest = 20;
    if (!hold) return;
    // When the laser's object is gone, HoldingRay would fall back to the screen position, which
    // means nothing for a laser.
    if (!body || !Camera::Main() || (hold->pointer >= PointerId::FirstRay && !hold->source)) return Release();
    FollowKeys();
    Object& object = GetObject();
    glm::vec3 way = HoldingRay().At(hold->selectionDistance) + HandRotation() * hold->grip - body->Middle();
    glm::quat wanted = HandRotation() * hold->rotation;
    // A kinematic body is not moved by velocities here, but put in place directly.
    if (body->IsKinematic()) {
        object.SetPosition(object.Position() + way);
        return object.SetRotation(wanted);
    }
    float gain = forceAmount * float(Time::FixedStep);
    // With a force of 500 and a step of 0.02 s the gain is 10: half a metre away gives 5 m/s, and
    // from 2 m on the limit of 20 holds.
    body->velocity = Normalised(way) * std::min(glm::length(way) * gain, fastest);
    glm::quat turn = wanted * glm::inverse(object.Rotation());
    // For small turns, twice the quaternion's vector part is about the angle in radians. A
    // negative w means the long way round, so the sign is flipped to take the short one.
    body->angularVelocity = glm::degrees(glm::vec3(turn.x, turn.y, turn.z) * (turn.w < 0 ? -2.f : 2.f)) * gain;
}

} // namespace lumora
