#pragma once

#include <glm/glm.hpp>

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace lumora {

/// A model as its file has it, in the engine's space, with every node's place worked into its points.
struct ModelData {
    static constexpr size_t mostTriangles = 3'000'000, mostParts = 4096, mostPictures = 256;

    /// Linear light, like all colours here.
    struct Vertex {
        glm::vec3 position;
        glm::vec2 place;
        glm::vec3 normal;
        glm::vec4 colour;
    };
    /// Triangles of one look that lie close together, few enough for a frame's upload and for a ray.
    struct Part {
        uint32_t look = 0;
        /// Rows of Vertex values.
        std::vector<float> vertices;
        std::vector<uint32_t> indices;
        /// The outermost points of the part.
        std::vector<glm::vec3> hull;
    };

    /// The pictures of a look, as the lit shader names them.
    static constexpr std::array mapNames{"_BaseMap", "_NormalMap", "_SurfaceMap", "_OcclusionMap", "_EmissionMap"};
    struct Look {
        glm::vec4 colour{1};
        glm::vec3 emission{0};
        float metal = 0, roughness = 0.6f;
        /// Pixels with less opacity than this are cut away.
        float cutoff = 0;
        uint8_t transparent = 0, unlit = 0;
        /// Whether the file gives these triangles no look.
        uint8_t placeholder = 0;
        /// The numbers of the look's pictures; -1: none.
        std::array<int, mapNames.size()> maps{-1, -1, -1, -1, -1};
    };
    struct Picture {
        std::string name;
        /// The picture's file; empty when the picture lies beside the model.
        std::string file;
    };

    std::vector<Part> parts;
    std::vector<Look> looks;
    std::vector<Picture> pictures;
};

} // namespace lumora
