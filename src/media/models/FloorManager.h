#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// An invisible floor at its object's height.
class FloorController : public Component {
public:
    /// Only bodies at or below `model` come to rest on the floor; without a model, all bodies do.
    explicit FloorController(Object* model = nullptr) : model(model), forAll(!model) {}
    void Awake() override;

private:
    Ref<Object> model;
    bool forAll;
};

/// Holds the floors on which a node's models come to rest. There is no floor until a model asks for one.
class FloorManager : public Component, public Singleton<FloorManager> {
public:
    static constexpr float outOfTheWay = -1000;
    void Awake() override { Claim(*this); }

    void SetFloorHeight(float height);
    float FloorHeight() const { return floorHolder ? floorHolder->Position().y : outOfTheWay; }
    /// Makes a floor for this model alone.
    Object& CreateFloor(Object& dynamicModel, float floorHeight);
    /// Removes all floors.
    void Reset() { GetObject().DestroyChildren(); }

private:
    Object& AddFloor(std::string name, float height, Object* model);
    Ref<Object> floorHolder;
};

} // namespace lumora
