#pragma once

#include "engine/base/Maths.h"
#include "engine/graphics/Fingerprint.h"
#include "engine/graphics/GlHandle.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace lumora {

/// Triangles. They are sent to the graphics card when they are first drawn; ray casts work without a card.
class Mesh {
public:
    /// A vertex is a row of floats; `attributes` says how many belong to each input of the shader, in the order of
    /// their locations: position (2 or 3), texture place (2), then whatever the shader wants.
    struct Data {
        std::vector<int> attributes{3, 2};
        std::vector<float> vertices;
        std::vector<uint32_t> indices;
    };
    explicit Mesh(Data data);
    void Update(Data newData);

    /// 1 by 1 around the origin, facing a viewer who looks along z, upright picture.
    static std::shared_ptr<Mesh> Quad();

    const Data& Contents() const { return data; }
    int IndexCount() const { return int(data.indices.size()); }
    /// Corner points and triangles, for ray casts.
    const std::vector<glm::vec3>& Points() const { return points; }
    const std::vector<uint32_t>& Indices() const { return data.indices; }
    glm::vec3 BoundsMin() const { return boundsMin; }
    glm::vec3 BoundsMax() const { return boundsMax; }
    /// The version changes with each update.
    uint64_t Version() const { return version; }

    /// Sends the mesh to the graphics card ahead of its first drawing.
    void Upload() const;
    /// Draws this part of the mesh with the program in use.
    void Draw(int firstIndex, int indexCount) const;

private:
    Data data;
    std::vector<glm::vec3> points;
    glm::vec3 boundsMin{0}, boundsMax{0};
    uint64_t version = 0;
    mutable GlHandle vertexArray, vertexBuffer, indexBuffer;
    mutable bool changed = true;
};
using MeshPtr = std::shared_ptr<Mesh>;

} // namespace lumora
