#pragma once

#include "engine/scene/Object.h"

#include <functional>

namespace lumora {

class PhysicsWorld;

/// Makes its object fall, bump and slide. Code that moves or scales the object moves the body with it. Nothing is
/// computed while no body is active.
class RigidBody : public Component {
public:
    RigidBody();
    ~RigidBody();
    void OnEnable() override;
    void OnDisable() override;

    /// Convex shapes, given by their points in the object's own frame. Without any shape the body meets nothing.
    void SetHulls(std::vector<std::vector<glm::vec3>> hulls);
    /// Makes the body solid ground: everything below the object's height, without end. Other bodies don't move it.
    void SetGround();
    void SetMass(float kilograms);
    /// A kinematic body goes only where its object is put, and pushes others away.
    void SetKinematic(bool on);
    bool IsKinematic() const;

    bool useGravity = false;
    /// On: the body stays in its place, but may still turn.
    bool freezePosition = false;
    /// Asked for both bodies: they pass through each other when one of them answers no.
    std::function<bool(const RigidBody& other)> meets;

    /// Per second, in the world: metres, and degrees about the vector.
    glm::vec3 velocity{0}, angularVelocity{0};

    /// Where the body's middle is at the last fixed step. Its object is shown between the last two steps.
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
