#include "engine/models/Lighting.h"

#include <numbers>

namespace lumora {

namespace {

struct SceneLight {
    std::vector<glm::vec4> matt = std::vector<glm::vec4>(9);
    TexturePtr mirrored;
    float ambient = 1, reflection = 1, lamp = 2.5f;
    std::vector<std::weak_ptr<Material>> materials;

    static SceneLight& Get() {
        static SceneLight light;
        return light;
    }
    void GiveTo(Material& material) const {
        material.Set("_Matt", matt);
        material.Set("_Mirrored", mirrored);
        material.Set("_Light",
                     glm::vec4(ambient, reflection, lamp, mirrored ? std::log2(float(mirrored->Width())) : 0));
    }
    void GiveToAll() {
        std::erase_if(materials, [](auto& material) { return material.expired(); });
        for (auto& material : materials) GiveTo(*material.lock());
    }
};

/// Spherical harmonics up to the second order, each weighted by what a matt surface keeps of it.
std::vector<glm::vec4> MattLightOf(const Image& image) {
    constexpr float weights[] = {1, 2, 2, 2, 15 / 4.f, 15 / 4.f, 15 / 4.f, 5 / 16.f, 15 / 16.f};
    std::vector<glm::vec4> factors(std::size(weights));
    float whole = 0;
    for (int row = 0; row < image.height; row++)
        for (int column = 0; column < image.width; column++) {
            glm::vec2 place = (glm::vec2(column, row) + 0.5f) / glm::vec2(image.width, image.height) - 0.5f;
            glm::vec3 to = PanTiltPoint(-360 * place.x, 180 * place.y, 1);
            float area = std::cos(place.y * std::numbers::pi_v<float>);
            const uint8_t* pixel = image.Pixel(column, row);
            glm::vec3 light = glm::pow(glm::vec3(pixel[0], pixel[1], pixel[2]) / 255.f, glm::vec3(2.2f));
            float terms[] = {1,
                             to.x,
                             to.y,
                             to.z,
                             to.x * to.y,
                             to.y * to.z,
                             to.x * to.z,
                             3 * to.z * to.z - 1,
                             to.x * to.x - to.y * to.y};
            for (size_t i = 0; i < factors.size(); i++)
                factors[i] += glm::vec4(light * terms[i] * weights[i] * area, 0);
            whole += area;
        }
    for (glm::vec4& factor : factors) factor /= whole;
    return factors;
}

} // namespace

Surroundings Surroundings::From(Image allAround) {
    constexpr int mirroredSide = 256, mattSide = 64;
    auto shrinkTo = [&](int side) {
        while (std::max(allAround.width, allAround.height) > side) allAround = HalfOf(allAround);
    };
    shrinkTo(mirroredSide);
    Image mirrored = allAround;
    shrinkTo(mattSide);
    return {MattLightOf(allAround), LevelsOf(std::move(mirrored))};
}

void Lighting::Light(const MaterialPtr& material) {
    SceneLight::Get().GiveTo(*material);
    SceneLight::Get().materials.push_back(material);
}

void Lighting::SetSurroundings(const Surroundings& surroundings) {
    SceneLight& light = SceneLight::Get();
    light.matt = surroundings.matt;
    light.mirrored = Texture::Create(surroundings.mirrored);
    light.mirrored->Repeat();
    light.GiveToAll();
}

void Lighting::SetIntensities(float ambient, float reflection) {
    SceneLight::Get().ambient = ambient;
    SceneLight::Get().reflection = reflection;
    SceneLight::Get().GiveToAll();
}

void Lighting::SetLamp(float intensity) {
    SceneLight::Get().lamp = intensity;
    SceneLight::Get().GiveToAll();
}

float Lighting::Lamp() { return SceneLight::Get().lamp; }

} // namespace lumora
