#pragma once

#include "engine/models/ModelData.h"

#include <assimp/scene.h>

#include <map>
#include <span>

namespace lumora {

/// Turns the library's tree of nodes into parts that are ready to be drawn. Throws std::runtime_error.
class SceneFlattener {
public:
    /// Throws if the file's nodes would show too many triangles, before any work is spent on them.
    static void RefuseHuge(const aiScene& scene);

    /// glTF has its colours in linear light and says what is transparent; the others leave both to custom.
    SceneFlattener(const aiScene& scene, bool isGltf) : scene(scene), isGltf(isGltf) {}
    ModelData Flatten();

private:
    struct Triangle {
        std::array<uint32_t, 3> corners;
        glm::vec3 middle;
    };
    void AddNode(const aiNode& node, const aiMatrix4x4& above);
    void AddMesh(const aiMesh& mesh, const aiMatrix4x4& place);
    void AddParts(std::span<Triangle> triangles);
    void AddPart(std::span<Triangle> triangles);
    ModelData::Look ReadLook(const aiMaterial& material);
    int AddPicture(const aiMaterial& material, std::initializer_list<aiTextureType> kinds);
    glm::vec4 Linear(const aiColor4D& colour) const;

    const aiScene& scene;
    const bool isGltf;
    std::vector<ModelData::Vertex> vertices;
    std::map<unsigned, std::vector<Triangle>> trianglesByMaterial;
    ModelData model;
};

} // namespace lumora
