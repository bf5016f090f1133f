/*
 * Sets up a loaded model as its options ask. ModelLoaded makes `modelParent`, places it, and adds
 * the parts it needs: a body, a grip for the hand, a floor with a shadow, and the way home. Later,
 * SetHeld reacts to the grip's event, and FixedUpdate keeps a free body spinning.
 */
#include "media/models/ModelController.h"

#include "engine/models/Lighting.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/values/RecordValues.h"
#include "media/models/DragRigidBodyVR.h"
#include "media/models/FloorManager.h"
#include "media/models/FloorShadow.h"
#include "media/models/ResetPosRot.h"

namespace lumora {

void ModelController::ModelLoaded(const Model& model) {
    constexpr float usualLamp = 2.5f;
    const ModelOptions& options = modelOptions;
    GetObject().SetLayer(Layer::Models);
    modelParent = Object::Create("ModelParent", GetObject());
    middle = (model.BoundsMin() + model.BoundsMax()) / 2.0f;
    // Must come before SetHome below, which takes the present place as home.
    Place();
    model.AddTo(*modelParent, options.color32, options.collide);
    Lighting::SetLamp(usualLamp * std::max(options.brightness, 0.f));

    // Only a static model that does not collide goes without a body. This comes before the grip,
    // whose Awake takes the body it finds on the object.
    if (options.collide || !options.isstatic) AddBody(model);
    if (options.collide && options.grabbable)
        modelParent->Add<DragRigidBodyVR>().onHeld.Add(*this, [this](bool held) { SetHeld(held); });
    if (options.isstatic) return;
    AddFloor(model);
    // A negative time means that the model never goes home.
    if (options.resettimer >= 0)
        modelParent->Add<ResetPosRot>().SetHome(modelParent->Position(), modelParent->Rotation(), options.resettimer,
                                                options.resetdistance);
}

void ModelController::Place() {
    const ModelOptions& options = modelOptions;
    // In the options Z points up, here Y does, so the two change places. The angles, and the spin
    // in FixedUpdate, are swapped likewise.
    glm::vec3 offset(options.offsetX, options.offsetZ, options.offsetY),
        angles(options.angleX, options.angleZ, options.angleY);
    if (!options.worldValues) {
        float pan = GetDictFloat(hotspotData, "pan"), tilt = GetDictFloat(hotspotData, "tilt");
        // Turns the object towards the hotspot, so that the distance, added to z, leads straight
        // to it.
        GetObject().SetLocalRotation(Euler(-tilt, -pan, 0));
        offset.z += options.distance;
        // The model stands upright, and faces the viewer.
        angles.y += 180 - pan;
    }
    modelParent->SetLocalPosition(offset);
    // Set in the world, not locally, or the object's tilt would make the model lean.
    modelParent->SetRotation(Euler(angles));
    modelParent->SetLocalScale(options.scale);
}

void ModelController::AddBody(const Model& model) {
    rigidBody = modelParent->Add<RigidBody>();
    rigidBody->SetHulls(model.Hulls());
    rigidBody->SetMass(modelOptions.weight);
    rigidBody->SetKinematic(modelOptions.isstatic);
    rigidBody->useGravity = modelOptions.initialgravity;
    // Without collisions the body still has to land, so it meets floors and nothing else.
    if (!modelOptions.collide)
        rigidBody->meets = [](const RigidBody& other) { return other.Get<FloorController>() != nullptr; };
}

void ModelController::AddFloor(const Model& model) {
    constexpr float none = FloorManager::outOfTheWay;
    // The model's own height goes before the preference. When the chosen one is -1000 or less,
    // there is no floor.
    float height = modelOptions.floor > none ? modelOptions.floor : preferences.floorHeight.Get();
    auto* floors = FloorManager::Instance();
    if (!floors || height <= none) return;
    // The floor is shared: it stands at the height of the model that came last.
    floors->SetFloorHeight(height);
    if (modelOptions.gravity || modelOptions.initialgravity)
        modelParent->Add<FloorShadow>(model.BoundsMin(), model.BoundsMax());
}

void ModelController::SetHeld(bool held) {
    isHeld = held;
    // A grab scale of -1 leaves the size as it is.
    if (modelOptions.grabscale != -1) modelParent->SetLocalScale(held ? modelOptions.grabscale : modelOptions.scale);
    // Release has just restored the gravity from before the grab. This comes after it, so a model
    // that hung in the air at first falls once it is let go.
    if (!held && modelOptions.gravity) rigidBody->useGravity = true;
    if (auto* resetHandler = modelParent->Get<ResetPosRot>())
        held ? resetHandler->OnSelect() : resetHandler->OnSelectExit();
}

void ModelController::FixedUpdate() {
    // Overwrites whatever turning a knock or throw gave the body. A held body is left out, as the
    // hand steers its rotation.
    if (rigidBody && !isHeld) rigidBody->angularVelocity = {modelOptions.spinX, modelOptions.spinZ, modelOptions.spinY};
}

} // namespace lumora
