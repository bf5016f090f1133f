#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// An unseen floor at its object's height.
class FloorController : public Component {
public:
    /// Only what is at or below `model` comes to rest on it; without one, everything.
    explicit FloorController(Object* model = nullptr) : model(model), forAll(!model) {}
    void Awake() override;

private:
    Ref<Object> model;
    bool forAll;
};

/// Holds the floor on which a node's models come to rest. There is none until one of them asks for it.
class FloorManager : public Component, public Singleton<FloorManager> {
public:
    static constexpr float outOfTheWay = -1000;
    void Awake() override { Claim(*this); }

    void SetFloorHeight(float height);
    float FloorHeight() const { return floorHolder ? floorHolder->Position().y : outOfTheWay; }
    /// One for this model alone.
    Object& CreateFloor(Object& dynamicModel, float floorHeight);
    /// Takes all of them away.
    void Reset() { GetObject().DestroyChildren(); }

private:
    Object& AddFloor(std::string name, float height, Object* model);
    Ref<Object> floorHolder;
};

} // namespace lumora
