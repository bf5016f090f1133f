/*
 * Turns the tree of nodes that Assimp has read into a flat list of parts, looks and pictures.
 * Flatten first walks the nodes, which puts the corners of all meshes, in the engine's space, into
 * `vertices` and sorts the triangles by material. Then it reads each used material's look and
 * splits its triangles into parts, which get their own corners, indices and hull. The parts refer
 * to the look added last, so a look has to be added before its triangles.
 */
#include "engine/models/reader/SceneFlattener.h"

#include "engine/base/Failure.h"

#include <assimp/GltfMaterial.h>

#include <algorithm>
#include <stdexcept>
#include <unordered_map>

namespace lumora {

namespace {

/// Files are right-handed. Mirrored along x, a model's front still looks along z.
glm::vec3 Mirrored(const aiVector3D& vector) { return {-vector.x, vector.y, vector.z}; }

// A mesh counts once for each node that shows it, as AddMesh copies it each time. Corners count
// too: 100 faces with 900 corners count as 300 triangles, so a mesh can't hide a huge list of
// corners behind few faces.
size_t CountTriangles(const aiScene& scene, const aiNode& node) {
    size_t count = 0;
    for (unsigned mesh : std::span(node.mMeshes, node.mNumMeshes))
        if (mesh < scene.mNumMeshes)
            count += std::max(scene.mMeshes[mesh]->mNumFaces, scene.mMeshes[mesh]->mNumVertices / 3);
    for (const aiNode* child : std::span(node.mChildren, node.mNumChildren)) count += CountTriangles(scene, *child);
    return count;
}

/// The farthest point in each of about a hundred directions, among them those of a box's sides and edges.
std::vector<glm::vec3> HullOf(const std::vector<ModelData::Vertex>& vertices) {
    std::vector<glm::vec3> hull;
    for (int i = 0; i < 125; i++) {
        // The number is read as three digits to base 5, each less 2: 7 gives (0, -1, -2).
        // Directions without a 2 or -2 are left out, which leaves 125 - 27 = 98.
        glm::vec3 direction(i % 5 - 2, i / 5 % 5 - 2, i / 25 - 2);
        if (glm::all(glm::lessThan(glm::abs(direction), glm::vec3(2)))) continue;
        auto along = [&](const ModelData::Vertex& vertex) { return glm::dot(vertex.position, direction); };
        // There must be at least one corner, which holds because a part has at least one triangle.
        glm::vec3 point = std::ranges::max_element(vertices, {}, along)->position;
        // Many directions share their farthest point: a cube gives at most its 8 corners.
        if (std::ranges::find(hull, point) == hull.end()) hull.push_back(point);
    }
    return hull;
}

// Assimp's key macros stand for three arguments: key, type and index. Get writes into `otherwise`
// only when the material has the value, so the default is returned if not.
template <class T> T ValueOf(const aiMaterial& material, const char* key, unsigned type, unsigned index, T otherwise) {
    material.Get(key, type, index, otherwise);
    return otherwise;
}

} // namespace

void SceneFlattener::RefuseHuge(const aiScene& scene) {
    if (scene.mRootNode && CountTriangles(scene, *scene.mRootNode) > ModelData::mostTriangles)
        throw Failed(Failure::Kind::TooLarge, "it has more than three million triangles");
}

// For one call only: the model is moved out at the end, and the lists of corners and triangles are
// not emptied.
ModelData SceneFlattener::Flatten() {
    RefuseHuge(scene);
    if (scene.mRootNode) AddNode(*scene.mRootNode, {});
    for (auto& [material, triangles] : trianglesByMaterial) {
        model.looks.push_back(ReadLook(*scene.mMaterials[material]));
        AddParts(triangles);
    }
    if (model.parts.empty()) throw std::runtime_error("it has no triangles");
    if (model.parts.size() > ModelData::mostParts) throw Failed(Failure::Kind::TooLarge, "it has too many materials");
    return std::move(model);
}

// The parent's matrix stands on the left, so a point goes through the node's own transformation
// first.
void SceneFlattener::AddNode(const aiNode& node, const aiMatrix4x4& above) {
    aiMatrix4x4 place = above * node.mTransformation;
    for (unsigned mesh : std::span(node.mMeshes, node.mNumMeshes)) AddMesh(*scene.mMeshes[mesh], place);
    for (const aiNode* child : std::span(node.mChildren, node.mNumChildren)) AddNode(*child, place);
}

void SceneFlattener::AddMesh(const aiMesh& mesh, const aiMatrix4x4& place) {
    // The inverse transpose keeps normals upright on surfaces that are stretched unevenly: at
    // double width, (1, 1, 0) turns towards (0.5, 1, 0).
    aiMatrix3x3 turn = aiMatrix3x3(place).Inverse().Transpose();
    // Faces count corners from their mesh's start. If 100 corners are there already, corner 5
    // becomes 105.
    auto first = uint32_t(vertices.size());
    for (unsigned i = 0; i < mesh.mNumVertices; i++) {
        aiVector3D onPicture = mesh.HasTextureCoords(0) ? mesh.mTextureCoords[0][i] : aiVector3D();
        vertices.push_back({Mirrored(place * mesh.mVertices[i]),
                            {onPicture.x, onPicture.y},
                            mesh.HasNormals() ? Mirrored((turn * mesh.mNormals[i]).NormalizeSafe()) : glm::vec3(0),
                            mesh.HasVertexColors(0) ? Linear(mesh.mColors[0][i]) : glm::vec4(1)});
    }
    for (const aiFace& face : std::span(mesh.mFaces, mesh.mNumFaces)) {
        // Points and lines are left out.
        if (face.mNumIndices != 3) continue;
        Triangle triangle{{first + face.mIndices[0], first + face.mIndices[1], first + face.mIndices[2]}, glm::vec3(0)};
        for (uint32_t corner : triangle.corners) triangle.middle += vertices[corner].position / 3.0f;
        // The comparison is also false for NaN, so triangles with a corner that is infinite or no
        // number are dropped. They would upset the ordering in AddParts.
        if (glm::length(triangle.middle) < 1e9f) trianglesByMaterial[mesh.mMaterialIndex].push_back(triangle);
    }
}

/// Halves the triangles across their longest side until the parts are small enough.
void SceneFlattener::AddParts(std::span<Triangle> triangles) {
    constexpr size_t mostInPart = 8192;
    if (triangles.size() <= mostInPart) return AddPart(triangles);
    glm::vec3 least = triangles[0].middle, most = least;
    for (auto& triangle : triangles) least = glm::min(least, triangle.middle), most = glm::max(most, triangle.middle);
    glm::vec3 size = most - least;
    int axis = size.x > size.y && size.x > size.z ? 0 : size.y > size.z ? 1 : 2;
    size_t half = triangles.size() / 2;
    // Only the middle has to be found, so no full sort is needed. Halving by count ends even when
    // all triangles lie in one place: 20,000 become four parts of 5,000.
    std::ranges::nth_element(triangles, triangles.begin() + long(half), {},
                             [axis](auto& one) { return one.middle[axis]; });
    AddParts(triangles.first(half));
    AddParts(triangles.subspan(half));
}

void SceneFlattener::AddPart(std::span<Triangle> triangles) {
    // Sorting brings neighbouring triangles together again, so that they can share their corners: many files repeat the
    // corners for each triangle. The library could find them too, but takes half a kilobyte for each.
    std::ranges::sort(triangles, {}, &Triangle::corners);
    ModelData::Part& part = model.parts.emplace_back();
    part.look = uint32_t(model.looks.size() - 1);
    std::vector<ModelData::Vertex> own;
    // The keys are the corners' raw bytes in `vertices`, which doesn't change here. They can't
    // point into `own`, whose memory moves as it grows. This needs a Vertex without gaps between
    // its members.
    std::unordered_map<std::string_view, uint32_t> numbers;
    for (auto& triangle : triangles)
        for (uint32_t corner : triangle.corners) {
            std::string_view bytes(reinterpret_cast<char*>(&vertices[corner]), sizeof(ModelData::Vertex));
            // A new corner gets the next free number. Two triangles with a common edge need 4
            // corners instead of 6, if these agree in every byte.
            auto [entry, isNew] = numbers.try_emplace(bytes, uint32_t(own.size()));
            if (isNew) own.push_back(vertices[corner]);
            part.indices.push_back(entry->second);
        }
    part.hull = HullOf(own);
    part.vertices.resize(own.size() * sizeof(ModelData::Vertex) / sizeof(float));
    std::memcpy(part.vertices.data(), own.data(), own.size() * sizeof(ModelData::Vertex));
}

ModelData::Look SceneFlattener::ReadLook(const aiMaterial& material) {
    ModelData::Look look;
    std::string name = ValueOf(material, AI_MATKEY_NAME, aiString()).C_Str();
    // The library adds a last material for triangles that have none.
    look.placeholder =
        name == AI_DEFAULT_MATERIAL_NAME || (name.empty() && &material == scene.mMaterials[scene.mNumMaterials - 1]);
    if (look.placeholder) return look;

    // The order is that of ModelData::mapNames. Assimp puts glTF's picture of metal and roughness
    // under the unknown type and its occlusion under the light map, so both are asked for only
    // there.
    look.maps = {
        AddPicture(material, {aiTextureType_BASE_COLOR, aiTextureType_DIFFUSE}),
        AddPicture(material, {aiTextureType_NORMALS}), isGltf ? AddPicture(material, {aiTextureType_UNKNOWN}) : -1,
        isGltf ? AddPicture(material, {aiTextureType_LIGHTMAP}) : -1, AddPicture(material, {aiTextureType_EMISSIVE})};
    look.colour = Linear(ValueOf(material, AI_MATKEY_COLOR_DIFFUSE, aiColor4D(1)));
    look.emission = Linear(ValueOf(material, AI_MATKEY_COLOR_EMISSIVE, aiColor4D(0)));
    if (isGltf) {
        std::string mode = ValueOf(material, AI_MATKEY_GLTF_ALPHAMODE, aiString()).C_Str();
        look.metal = ValueOf(material, AI_MATKEY_METALLIC_FACTOR, 0.f);
        look.roughness = ValueOf(material, AI_MATKEY_ROUGHNESS_FACTOR, 1.f);
        // A cutoff of 0 cuts nothing away, as no opacity is less.
        look.cutoff = mode == "MASK" ? ValueOf(material, AI_MATKEY_GLTF_ALPHACUTOFF, 0.5f) : 0;
        look.transparent = mode == "BLEND";
        look.unlit = ValueOf(material, AI_MATKEY_SHADING_MODEL, 0) == aiShadingMode_Unlit;
        return look;
    }
    // Where there is a picture, the colour is not used. An opacity of 0 is written by programs that mean the opposite.
    if (look.maps[0] >= 0) look.colour = glm::vec4(1);
    float opacity = ValueOf(material, AI_MATKEY_OPACITY, 1.f), shine = ValueOf(material, AI_MATKEY_SHININESS, 0.f);
    // An opacity of 0.3 makes the look transparent, while 0 and 1 both make it solid. Solid looks
    // cut at 0.5, so that pictures with holes still show them.
    look.transparent = opacity > 0 && opacity < 1;
    look.colour.a = look.transparent ? opacity : 1;
    look.cutoff = look.transparent ? 0 : 0.5f;
    // A shine of 30 gives 2 / 32, whose fourth root is a roughness of 0.5. Without a shine the
    // look's default stays.
    if (shine > 0) look.roughness = std::pow(2 / (shine + 2), 0.25f);
    return look;
}

int SceneFlattener::AddPicture(const aiMaterial& material, std::initializer_list<aiTextureType> kinds) {
    aiString name;
    // The search ends at the first kind that has a picture and leaves its name in `name`, so the
    // kinds are listed by preference.
    if (std::ranges::none_of(kinds, [&](auto kind) { return material.GetTexture(kind, 0, &name) == AI_SUCCESS; }))
        return -1;
    // Looks that name the same picture share one entry, and only new names count towards the
    // limit.
    auto known = std::ranges::find(model.pictures, name.C_Str(), &ModelData::Picture::name);
    if (known != model.pictures.end()) return int(known - model.pictures.begin());
    if (model.pictures.size() == ModelData::mostPictures)
        throw Failed(Failure::Kind::TooLarge, "it has too many pictures");
    ModelData::Picture& picture = model.pictures.emplace_back();
    picture.name = name.C_Str();
    // A picture without a height is a whole file, with `mWidth` bytes.
    if (const aiTexture* within = scene.GetEmbeddedTexture(name.C_Str()); within && within->mHeight == 0)
        picture.file.assign(reinterpret_cast<const char*>(within->pcData), within->mWidth);
    return int(model.pictures.size() - 1);
}

// glTF's colours are linear already; others are taken as screen colours, so 0.5 becomes about
// 0.22. Opacity is left as it is. Clamping comes first because a negative number has no such
// power.
glm::vec4 SceneFlattener::Linear(const aiColor4D& colour) const {
    glm::vec4 plain = glm::clamp(glm::vec4(colour.r, colour.g, colour.b, colour.a), 0.f, 1.f);
    return isGltf ? plain : glm::vec4(glm::pow(glm::vec3(plain), glm::vec3(2.2f)), plain.a);
}

} // namespace lumora
