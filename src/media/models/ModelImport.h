#pragma once

#include "engine/models/Model.h"
#include "media/models/ModelFiles.h"

namespace lumora {

/// The way from an address to a model that can be shown: its files are fetched, its triangles read, and its textures
/// made or taken from the cache, all of it beside the frame.
class ModelImport {
public:
    /// Throws std::runtime_error with the reason. Stopping the routine calls all of it off.
    Routine Run(std::string address);

    std::shared_ptr<const Model> model;
    /// What it is shown without, for its author.
    std::vector<std::string> flaws;

private:
    Routine ReadTriangles(ModelData* data);
    Routine FetchPictures(ModelData* data, std::vector<ModelFiles::Bytes>* pictures);
    ModelFiles files;
};

} // namespace lumora
