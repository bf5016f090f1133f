#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/models/ModelData.h"
#include "engine/models/TextureData.h"

namespace lumora {

/// A model that can be shown. All its copies share its meshes, materials and textures.
class Model {
public:
    /// Any thread. Takes the triangles out of the data.
    explicit Model(ModelData& data);
    /// Sends the model to the graphics card, a little in each frame. The textures are numbered like the data's
    /// pictures.
    Routine Upload(std::vector<TextureData> textures);

    /// Adds a copy of the model. Parts that have no look in the file get the colour `placeholder`; rays meet the copy
    /// when it is `solid`.
    Object& AddTo(Object& parent, Colour placeholder, bool solid) const;
    /// Convex shapes that together contain the model.
    const std::vector<std::vector<glm::vec3>>& Hulls() const { return hulls; }
    glm::vec3 BoundsMin() const { return boundsMin; }
    glm::vec3 BoundsMax() const { return boundsMax; }

private:
    struct Part {
        MeshPtr mesh;
        size_t look;
    };
    std::vector<Part> parts;
    std::vector<ModelData::Look> looks;
    std::vector<MaterialPtr> materials;
    std::vector<std::vector<glm::vec3>> hulls;
    glm::vec3 boundsMin{INFINITY}, boundsMax{-INFINITY};
};

} // namespace lumora
