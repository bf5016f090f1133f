#pragma once

#include "engine/scene/Object.h"

#include <functional>

namespace lumora {

class PhysicsWorld;

/// Makes its object fall, bump and slide. Whoever moves or scales the object moves the body with it. Nothing is
/// computed while no body is active.
class RigidBody : public Component {
public:
    RigidBody();
    ~RigidBody();
    void OnEnable() override;
    void OnDisable() override;

    /// Convex shapes, each by its points in the object's own frame. Without any it meets nothing.
    void SetHulls(std::vector<std::vector<glm::vec3>> hulls);
    /// Everything below the object's height, without end. It is not moved by others.
    void SetGround();
    void SetMass(float kilograms);
    /// It goes only where its object is put, and pushes the others away.
    void SetKinematic(bool on);
    bool IsKinematic() const;

    bool useGravity = false;
    /// It may still turn.
    bool freezePosition = false;
    /// Two bodies pass through each other when one of them says no.
    std::function<bool(const RigidBody& other)> meets;

    /// In the world, for each second: metres, and degrees about the vector.
    glm::vec3 velocity{0}, angularVelocity{0};

    /// Where its middle is at the last fixed step. Its object is shown between the last two.
    glm::vec3 Middle();

private:
    friend class PhysicsWorld;
    void BeforeStep();
    void AfterStep();
    void Show(float between);
    void FollowObject();
    void Rebuild();

    struct State;
    std::unique_ptr<State> state;
};

} // namespace lumora
