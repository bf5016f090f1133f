#pragma once

#include "engine/models/Model.h"
#include "engine/physics/RigidBody.h"
#include "foundation/values/Record.h"
#include "media/models/ModelOptions.h"

namespace lumora {

/// The model of a hotspot. Places it, lets it spin and fall, lets users pick it up, and brings it home, as its options
/// say.
class ModelController : public Component {
public:
    ModelController(Record hotspotData, ModelOptions modelOptions)
        : hotspotData(std::move(hotspotData)), modelOptions(std::move(modelOptions)) {}

    /// Adds a copy of the loaded model, and shows it.
    void ModelLoaded(const Model& model);
    void FixedUpdate() override;

    const Record hotspotData;
    const ModelOptions modelOptions;
    /// The object that is placed and moved; none until the model is there.
    Ref<Object> modelParent;
    /// The middle of the model's box, in the world.
    glm::vec3 Middle() const { return modelParent->ToWorld(middle); }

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
