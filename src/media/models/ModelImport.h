#pragma once

#include "engine/models/Model.h"
#include "media/models/ModelFiles.h"

namespace lumora {

/// Loads a model from its address until it can be shown: fetches its files, reads its triangles, and makes its textures
/// or takes them from the cache, all beside the frame.
class ModelImport {
public:
    /// Throws Failed. Stopping the routine calls off the whole import.
    Routine Run(Address address);

    std::shared_ptr<const Model> model;
    /// What the model is missing, for its author.
    std::vector<std::string> flaws;

private:
    Routine ReadTriangles(ModelData* data);
    Routine FetchPictures(ModelData* data, std::vector<ModelFiles::Bytes>* pictures);
    ModelFiles files;
};

} // namespace lumora
