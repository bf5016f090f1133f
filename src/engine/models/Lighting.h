#pragma once

#include "engine/graphics/Material.h"

namespace lumora {

/// The light of an all-around picture for lit materials: small, and made beside the frame.
struct Surroundings {
    /// The light on a matt surface, as factors of 1, x, y, z, xy, yz, xz, 3zz - 1 and xx - yy of its normal.
    std::vector<glm::vec4> matt;
    /// The picture that a polished surface mirrors, with its smaller copies for rougher ones.
    std::vector<Image> mirrored;

    /// From an equirectangular picture, whose middle lies straight ahead. Any thread.
    static Surroundings From(Image allAround);
};

/// The light of the scene: its surroundings, and one lamp above the viewer's shoulder.
class Lighting {
public:
    /// Makes a material of the shader "lit" follow the light, for as long as the material lives.
    static void Light(const MaterialPtr& material);

    static void SetSurroundings(const Surroundings& surroundings);
    static void SetIntensities(float ambient, float reflection);
    /// At an intensity of pi, a white surface that faces the lamp is white.
    static void SetLamp(float intensity);
    static float Lamp();
};

} // namespace lumora
