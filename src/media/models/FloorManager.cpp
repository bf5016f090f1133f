/*
 * Makes floors as child objects whose ground bodies hold up either all bodies or those of one
 * model. SetFloorHeight moves the one shared floor, and CreateFloor adds a separate one for each
 * call.
 */
#include "media/models/FloorManager.h"

#include "engine/physics/RigidBody.h"

namespace lumora {

void FloorController::Awake() {
    auto& body = GetObject().Add<RigidBody>();
    body.SetGround();
    // Decided when the floor was made: if its model vanishes later, the floor then holds nothing
    // instead of everything.
    if (forAll) return;
    body.meets = [model = model](const RigidBody& other) {
        return model && (model == &other.GetObject() || other.GetObject().IsBelow(*model));
    };
}

void FloorManager::SetFloorHeight(float height) {
    if (!floorHolder) floorHolder = AddFloor("Floor", height, nullptr);
    floorHolder->SetPosition({0, height, 0});
}

Object& FloorManager::CreateFloor(Object& dynamicModel, float floorHeight) {
    return AddFloor("Floor-" + dynamicModel.Name(), floorHeight, &dynamicModel);
}

Object& FloorManager::AddFloor(std::string name, float height, Object* model) {
    Object& floor = Object::Create(std::move(name), GetObject());
    floor.SetPosition({0, height, 0});
    floor.Add<FloorController>(model);
    return floor;
}

} // namespace lumora
