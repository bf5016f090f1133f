#include "engine/models/Model.h"

#include "engine/base/Workers.h"
#include "engine/graphics/Collider.h"
#include "engine/graphics/Display.h"
#include "engine/models/Lighting.h"

namespace lumora {

namespace {

/// Counts the bytes that a frame has sent to the graphics card.
struct UploadShare {
    static constexpr size_t bytesInFrame = 1 << 20;
    size_t spent = 0;
    Wait Spend(size_t bytes) {
        if ((spent += bytes) < bytesInFrame) return {.over = true};
        spent = 0;
        return NextFrame();
    }
};

Routine UploadTexture(const TextureData* data, TexturePtr texture, UploadShare* share) {
    constexpr int rowsAtOnce = 64;
    const char* next = data->bytes.data();
    for (int level = 0; level < data->LevelCount(); level++)
        for (int y = 0, height = data->SizeOf(level).y; y < height; y += rowsAtOnce) {
            int rows = std::min(rowsAtOnce, height - y);
            size_t bytes = Texture::BytesOf(data->format, data->SizeOf(level).x, rows);
            texture->UpdateRows(level, y, rows, next);
            next += bytes;
            co_await share->Spend(bytes);
        }
}

MaterialPtr LitMaterial(const ModelData::Look& look, const std::vector<TexturePtr>& textures) {
    auto material = std::make_shared<Material>("lit");
    for (size_t i = 0; i < look.maps.size(); i++)
        if (look.maps[i] >= 0) material->Set(ModelData::mapNames[i], textures[size_t(look.maps[i])]);
    material->Set("_Colour", look.colour);
    material->Set("_Emission", glm::vec4(look.emission, look.unlit));
    material->Set("_Surface", glm::vec4(look.metal, look.roughness, look.cutoff, look.transparent));
    material->Set("_Bumpy", material->GetTexture("_NormalMap") ? 1 : 0);
    if (look.transparent) material->blend = Material::Blend::Transparent;
    Lighting::Light(material);
    return material;
}

} // namespace

Model::Model(ModelData& data) : looks(data.looks) {
    constexpr size_t mostHulls = 32;
    size_t partsInHull = (data.parts.size() + mostHulls - 1) / mostHulls;
    for (ModelData::Part& part : data.parts) {
        if (parts.size() % partsInHull == 0) hulls.emplace_back();
        hulls.back().insert(hulls.back().end(), part.hull.begin(), part.hull.end());
        auto mesh = std::make_shared<Mesh>(Mesh::Data{{3, 2, 3, 4}, std::move(part.vertices), std::move(part.indices)});
        boundsMin = glm::min(boundsMin, mesh->BoundsMin());
        boundsMax = glm::max(boundsMax, mesh->BoundsMax());
        parts.push_back({std::move(mesh), part.look});
    }
}

Routine Model::Upload(std::vector<TextureData> textures) {
    UploadShare share;
    std::vector<TexturePtr> uploaded(textures.size());
    for (size_t i = 0; i < textures.size(); i++) {
        const TextureData& data = textures[i];
        if (!data.IsWhole()) continue;
        auto filter = data.hasMipmaps ? Texture::Filter::Mipmapped : Texture::Filter::Bilinear;
        uploaded[i] = Texture::Create(data.width, data.height, data.format, filter);
        uploaded[i]->Repeat();
        co_await UploadTexture(&data, uploaded[i], &share);
    }
    for (Part& part : parts) {
        if (Display::IsOpen()) part.mesh->Upload();
        co_await share.Spend(part.mesh->Points().size() * sizeof(ModelData::Vertex) + part.mesh->Indices().size() * 4);
    }
    for (auto& look : looks) materials.push_back(LitMaterial(look, uploaded));
    // On a worker, since freeing so much memory takes time too.
    co_await Workers::Run([textures = std::move(textures)](std::stop_token) mutable { return textures = {}, true; });
}

Object& Model::AddTo(Object& parent, Colour placeholder, bool solid) const {
    std::vector<MaterialPtr> own = materials;
    for (size_t i = 0; i < looks.size(); i++) {
        if (!looks[i].placeholder || placeholder == Colour(1)) continue;
        ModelData::Look tinted{.colour = {glm::pow(glm::vec3(placeholder), glm::vec3(2.2f)), placeholder.a}};
        tinted.transparent = placeholder.a < 1;
        own[i] = LitMaterial(tinted, {});
    }
    Object& root = Object::Create("Model", parent);
    for (const Part& part : parts) {
        Object& object = Object::Create(fmt::format("Part{}", root.Children().size()), root);
        auto& renderer = object.Add<MeshRenderer>();
        renderer.mesh = part.mesh;
        renderer.material = own[part.look];
        if (solid) object.Add<MeshCollider>().mesh = part.mesh;
    }
    return root;
}

} // namespace lumora
