#pragma once

#include "engine/models/Model.h"
#include "engine/physics/RigidBody.h"
#include "foundation/values/Record.h"
#include "media/models/ModelOptions.h"

namespace lumora {

/// One hotspot's model: places it, lets it spin and fall, and has it picked up and brought home, as its options say.
class ModelController : public Component {
public:
    ModelController(Record hotspotData, ModelOptions modelOptions)
        : hotspotData(std::move(hotspotData)), modelOptions(std::move(modelOptions)) {}

    /// Sets a copy of it up, and shows it.
    void ModelLoaded(const Model& model);
    void FixedUpdate() override;

    const Record hotspotData;
    const ModelOptions modelOptions;
    /// What is placed and moved; none until the model is there.
    Ref<Object> modelParent;
    /// The middle of the box around it, in the world.
    glm::vec3 Middle() const { return modelParent->ToWorld(middle); }
    bool IsHeld() const { return isHeld; }

private:
    void Place();
    void AddBody(const Model& model);
    void AddFloor(const Model& model);
    void SetHeld(bool held);

    Ref<RigidBody> rigidBody;
    glm::vec3 middle{0};
    bool isHeld = false;
};

} // namespace lumora
