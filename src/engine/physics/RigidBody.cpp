/*
 * Ties an object of the scene to a Bullet body that exists only while the component is enabled.
 * The setters just mark a change; FollowObject rebuilds the body and carries over a move of the
 * object before the next step. BeforeStep hands the velocities to Bullet, AfterStep takes them
 * back, and Show places the object between the last two steps. The body's origin is the middle of
 * the hulls, so each way between object and body goes through `middle`.
 */
#include "engine/physics/RigidBody.h"

#include "engine/physics/PhysicsWorld.h"

namespace lumora {

namespace {

btVector3 ToBullet(glm::vec3 vector) { return {vector.x, vector.y, vector.z}; }
glm::vec3 FromBullet(const btVector3& vector) { return {vector.x(), vector.y(), vector.z()}; }

// The middle of the box around all points, not their average: points at x 0, 1 and 4 give 2.
// Without points `least` stays above `most`, and the result is zero.
glm::vec3 MiddleOfHulls(const std::vector<std::vector<glm::vec3>>& hulls) {
    glm::vec3 least(INFINITY), most(-INFINITY);
    for (auto& hull : hulls)
        for (glm::vec3 point : hull) least = glm::min(least, point), most = glm::max(most, point);
    return least.x <= most.x ? (least + most) / 2.0f : glm::vec3(0);
}

} // namespace

struct RigidBody::State {
    std::vector<std::vector<glm::vec3>> hulls;
    float mass = 1;
    bool kinematic = false, ground = false, changed = false;

    std::shared_ptr<PhysicsWorld> world;
    std::vector<std::unique_ptr<btConvexHullShape>> pieces;
    std::unique_ptr<btCollisionShape> shape;
    std::unique_ptr<btRigidBody> body;
    /// `scale` is the object's, which is worked into the shapes. `middle` is the way from the object's place to the
    /// middle of the shapes.
    glm::vec3 scale{1}, middle{0};
    btTransform before;
    /// Where the body has last put its object. Any other place means that somebody has moved the object.
    std::optional<glm::mat4> shown;

    void BuildShape() {
        constexpr float margin = 0.004f;
        pieces.clear();
        middle = MiddleOfHulls(hulls) * scale;
        if (ground) return void(shape = std::make_unique<btStaticPlaneShape>(btVector3(0, 1, 0), 0));
        // Without hulls a tiny sphere stands in, so that there is still a body to move; BuildBody
        // takes away its contact response.
        if (hulls.empty()) return void(shape = std::make_unique<btSphereShape>(margin));
        auto whole = std::make_unique<btCompoundShape>();
        for (auto& hull : hulls) {
            auto& piece = *pieces.emplace_back(std::make_unique<btConvexHullShape>());
            // Points are stored relative to the middle. With a scale of 2, a hull from x 0 to 1
            // has its middle at 1 and reaches from -1 to 1. `false` puts off working out the
            // bounds, which is done once after the last point.
            for (glm::vec3 point : hull) piece.addPoint(ToBullet(point * scale - middle), false);
            piece.setMargin(margin);
            piece.recalcLocalAabb();
            // The compound keeps only a pointer, so `pieces` has to outlive its use.
            whole->addChildShape(btTransform::getIdentity(), &piece);
        }
        shape = std::move(whole);
    }

    void BuildBody() {
        // To Bullet, a mass of 0 means a body that no force or hit can move.
        float movedMass = kinematic || ground ? 0 : mass;
        btVector3 inertia(0, 0, 0);
        if (movedMass > 0) shape->calculateLocalInertia(movedMass, inertia);
        body = std::make_unique<btRigidBody>(movedMass, nullptr, shape.get(), inertia);
        body->setFriction(0.8f);
        body->setRestitution(0.45f);
        // BeforeStep sets velocities from outside, and in Bullet that does not wake a sleeping
        // body.
        body->setActivationState(DISABLE_DEACTIVATION);
        if (!ground && hulls.empty())
            body->setCollisionFlags(body->getCollisionFlags() | btCollisionObject::CF_NO_CONTACT_RESPONSE);
    }
};

RigidBody::RigidBody() : state(std::make_unique<State>()) {}
RigidBody::~RigidBody() = default;

void RigidBody::OnEnable() {
    state->world = PhysicsWorld::Get();
    Rebuild();
    FollowObject();
}

void RigidBody::OnDisable() {
    // The body must leave the world before it is destroyed, and the world is let go last because
    // this may be its last holder.
    state->world->Remove(*this, *state->body);
    state->body.reset();
    state->world.reset();
}

void RigidBody::SetHulls(std::vector<std::vector<glm::vec3>> hulls) {
    state->hulls = std::move(hulls);
    state->changed = true;
}

void RigidBody::SetGround() { state->ground = state->changed = true; }

void RigidBody::SetMass(float kilograms) {
    state->mass = std::clamp(kilograms, 0.001f, 1e6f);
    state->changed = true;
}

// Only a real change asks for a rebuild, and `|=` keeps a mark that another setter has left.
void RigidBody::SetKinematic(bool on) { state->changed |= std::exchange(state->kinematic, on) != on; }
bool RigidBody::IsKinematic() const { return state->kinematic || state->ground; }

glm::vec3 RigidBody::Middle() {
    if (!state->body) return GetObject().Position();
    FollowObject();
    return FromBullet(state->body->getWorldTransform().getOrigin());
}

void RigidBody::Rebuild() {
    // The old body has to leave the world before its shapes are replaced.
    if (state->body) state->world->Remove(*this, *state->body);
    state->scale = GetObject().LocalScale();
    state->BuildShape();
    state->BuildBody();
    state->world->Add(*this, *state->body);
    state->changed = false;
    // The new body has no place yet; an empty `shown` makes FollowObject give it one.
    state->shown.reset();
}

void RigidBody::FollowObject() {
    const Object& object = GetObject();
    if (state->changed || state->scale != object.LocalScale()) Rebuild();
    if (state->shown == object.WorldMatrix()) return;
    glm::quat turn = glm::normalize(object.Rotation());
    // `before` is set as well, so that Show does not glide the object from its old place.
    state->before = btTransform({turn.x, turn.y, turn.z, turn.w}, ToBullet(object.Position() + turn * state->middle));
    state->body->setCenterOfMassTransform(state->before);
    state->shown = object.WorldMatrix();
}

void RigidBody::BeforeStep() {
    constexpr float gravity = 9.81f;
    FollowObject();
    btRigidBody& body = *state->body;
    state->before = body.getWorldTransform();
    if (IsKinematic()) velocity = angularVelocity = glm::vec3(0);
    if (freezePosition) velocity = glm::vec3(0);
    // A factor of 0 also keeps hits from pushing the body during the step, while it can still
    // turn.
    body.setLinearFactor(ToBullet(glm::vec3(freezePosition ? 0 : 1)));
    body.setGravity({0, useGravity ? -gravity : 0, 0});
    body.setLinearVelocity(ToBullet(velocity));
    body.setAngularVelocity(ToBullet(glm::radians(angularVelocity)));
}

void RigidBody::AfterStep() {
    velocity = FromBullet(state->body->getLinearVelocity());
    angularVelocity = glm::degrees(FromBullet(state->body->getAngularVelocity()));
}

void RigidBody::Show(float between) {
    Object& object = GetObject();
    // An object that somebody has moved is left there, until FollowObject takes the body to it.
    if (IsKinematic() || state->shown != object.WorldMatrix()) return;
    const btTransform &from = state->before, &to = state->body->getWorldTransform();
    btQuaternion mixed = from.getRotation().slerp(to.getRotation(), between).normalized();
    glm::quat turn(mixed.w(), mixed.x(), mixed.y(), mixed.z());
    object.SetRotation(turn);
    object.SetPosition(FromBullet(from.getOrigin().lerp(to.getOrigin(), between)) - turn * state->middle);
    // Read back from the object rather than computed, so that rounding does not look like a move.
    // FollowObject then leaves the body at its simulated place, though the object is shown a
    // little behind it.
    state->shown = object.WorldMatrix();
}

} // namespace lumora
