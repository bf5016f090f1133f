#include "engine/physics/PhysicsWorld.h"

#include "engine/base/Clock.h"
#include "engine/physics/RigidBody.h"
#include "engine/scene/World.h"

namespace lumora {

std::shared_ptr<PhysicsWorld> PhysicsWorld::Get() {
    static std::weak_ptr<PhysicsWorld> living;
    auto world = living.lock();
    if (!world) living = world = std::make_shared<PhysicsWorld>();
    return world;
}

/// By default there is room for 4,096 pairs of bodies that touch, and the frame with the first body waits until all
/// that memory is cleared. Where a pool is full, Bullet takes memory for each pair.
btDefaultCollisionConstructionInfo PhysicsWorld::SmallPools() {
    btDefaultCollisionConstructionInfo info;
    info.m_defaultMaxPersistentManifoldPoolSize = info.m_defaultMaxCollisionAlgorithmPoolSize = 64;
    return info;
}

PhysicsWorld::PhysicsWorld()
    : stepping(World::Get().At(Stage::Fixed, [this] { Step(); })), showing(World::Get().At(
                                                                       Stage::Update, [this] { Show(); }, -1)) {
    // Bodies that overlap are moved apart without getting speed from it: where nothing falls, they would drift for
    // ever.
    world.getSolverInfo().m_splitImpulsePenetrationThreshold = 0;
}

void PhysicsWorld::Add(RigidBody& owner, btRigidBody& body) {
    body.setUserPointer(&owner);
    world.addRigidBody(&body);
    owners.push_back(&owner);
}

void PhysicsWorld::Remove(RigidBody& owner, btRigidBody& body) {
    world.removeRigidBody(&body);
    std::erase(owners, &owner);
}

bool PhysicsWorld::Dispatcher::needsCollision(const btCollisionObject* one, const btCollisionObject* other) {
    auto &a = *static_cast<RigidBody*>(one->getUserPointer()), &b = *static_cast<RigidBody*>(other->getUserPointer());
    if (a.IsDestroyed() || b.IsDestroyed() || (a.IsKinematic() && b.IsKinematic())) return false;
    return (!a.meets || a.meets(b)) && (!b.meets || b.meets(a));
}

void PhysicsWorld::Step() {
    for (RigidBody* owner : std::vector(owners)) owner->BeforeStep();
    world.stepSimulation(float(Time::FixedStep), 0);
    for (RigidBody* owner : owners) owner->AfterStep();
    ahead -= Time::FixedStep;
}

void PhysicsWorld::Show() {
    ahead = std::clamp<double>(ahead + Time::Delta(), 0, Time::FixedStep);
    for (RigidBody* owner : owners) owner->Show(float(ahead / Time::FixedStep));
}

} // namespace lumora
