#pragma once

#include "engine/base/Event.h"

#include <btBulletDynamicsCommon.h>

#include <memory>
#include <vector>

namespace lumora {

class RigidBody;

/// Steps all active bodies, and exists as long as there is one. For this folder only.
class PhysicsWorld {
public:
    static std::shared_ptr<PhysicsWorld> Get();
    PhysicsWorld();

    void Add(RigidBody& owner, btRigidBody& body);
    void Remove(RigidBody& owner, btRigidBody& body);

private:
    struct Dispatcher : btCollisionDispatcher {
        using btCollisionDispatcher::btCollisionDispatcher;
        bool needsCollision(const btCollisionObject* one, const btCollisionObject* other) override;
    };
    static btDefaultCollisionConstructionInfo SmallPools();
    void Step();
    void Show();

    btDefaultCollisionConfiguration configuration{SmallPools()};
    Dispatcher dispatcher{&configuration};
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    btDiscreteDynamicsWorld world{&dispatcher, &broadphase, &solver, &configuration};
    std::vector<RigidBody*> owners;
    /// Seconds by which the frame is ahead of the last step.
    double ahead = 0;
    Subscription stepping, showing;
};

} // namespace lumora
