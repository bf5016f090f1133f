#pragma once

#include "engine/base/Maths.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace lumora {

/// Triangles on the graphics card. A vertex is a row of floats; `attributes` says how many belong to each shader
/// input, in the order of their locations: position (3), texture place (2), colour (4, multiplied), then a shader's
/// own.
class Mesh {
public:
    struct Data {
        std::vector<int> attributes{3, 2};
        std::vector<float> vertices;
        std::vector<uint32_t> indices;
    };
    explicit Mesh(const Data& data);
    ~Mesh();
    void Update(const Data& data);

    /// 1 by 1 around the origin, facing a viewer who looks along z, upright picture.
    static std::shared_ptr<Mesh> Quad();

    int IndexCount() const { return indexCount; }
    unsigned Handle() const { return vertexArray; }
    /// Corner points and triangles, for ray casts.
    const std::vector<glm::vec3>& Points() const { return points; }
    const std::vector<uint32_t>& Indices() const { return indices; }
    glm::vec3 BoundsMin() const { return boundsMin; }
    glm::vec3 BoundsMax() const { return boundsMax; }

private:
    unsigned vertexArray = 0, vertexBuffer = 0, indexBuffer = 0;
    int indexCount = 0;
    std::vector<glm::vec3> points;
    std::vector<uint32_t> indices;
    glm::vec3 boundsMin{0}, boundsMax{0};
};
using MeshPtr = std::shared_ptr<Mesh>;

} // namespace lumora
