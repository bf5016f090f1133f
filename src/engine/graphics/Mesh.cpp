/*
 * Keeps triangles in main memory and copies them to OpenGL buffers when they are needed there.
 * Update replaces the data and works out the corner points and bounds at once, without any OpenGL
 * call, and leaves a mark in `changed`. The next Draw sees that mark and runs Upload, which clears
 * it, so several updates between two drawings cost one upload. Draw and Upload need a current
 * context.
 */
#include "engine/graphics/Mesh.h"

#include <GLES3/gl3.h>

#include <numeric>

namespace lumora {

static int RowLength(const std::vector<int>& attributes) {
    return std::accumulate(attributes.begin(), attributes.end(), 0);
}

Mesh::Mesh(Data data) { Update(std::move(data)); }

void Mesh::Update(Data newData) {
    data = std::move(newData);
    changed = true;
    version = Fingerprint::NewVersion();
    // Counted in floats: the default attributes {3, 2} give 5, so the 20 floats of Quad make 4
    // points. `attributes` must have at least one entry here.
    size_t row = RowLength(data.attributes);
    bool flat = data.attributes[0] == 2;
    points.clear();
    points.reserve(data.vertices.size() / row);
    // An incomplete row at the end is dropped. In a flat mesh the third float already belongs to
    // the next attribute, so z is 0.
    for (size_t i = 0; i + row <= data.vertices.size(); i += row)
        points.push_back({data.vertices[i], data.vertices[i + 1], flat ? 0 : data.vertices[i + 2]});
    // Starting from a real point keeps the origin out of the box unless the mesh reaches it.
    boundsMin = boundsMax = points.empty() ? glm::vec3(0) : points[0];
    for (const glm::vec3& point : points) {
        boundsMin = glm::min(boundsMin, point);
        boundsMax = glm::max(boundsMax, point);
    }
}

std::shared_ptr<Mesh> Mesh::Quad() {
    static auto quad = std::make_shared<Mesh>(Data{.vertices = {-0.5f, -0.5f, 0, 0, 0, //
                                                                -0.5f, 0.5f,  0, 0, 1, //
                                                                0.5f,  0.5f,  0, 1, 1, //
                                                                0.5f,  -0.5f, 0, 1, 0},
                                                   .indices = {0, 1, 2, 0, 2, 3}});
    return quad;
}

void Mesh::Draw(int firstIndex, int indexCount) const {
    if (changed || !vertexArray.Name()) Upload();
    glBindVertexArray(vertexArray.Name());
    // With an index buffer bound, the last argument is an offset in bytes: firstIndex 6 starts at
    // byte 24.
    glDrawElements(GL_TRIANGLES, indexCount, GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(size_t(firstIndex) * sizeof(uint32_t)));
}

void Mesh::Upload() const {
    // The vertex array is made anew each time: the layout of the vertices may have changed too.
    vertexArray = GlHandle(GlHandle::Kind::VertexArray);
    glBindVertexArray(vertexArray.Name());
    if (!vertexBuffer.Name()) vertexBuffer = GlHandle(GlHandle::Kind::Buffer);
    if (!indexBuffer.Name()) indexBuffer = GlHandle(GlHandle::Kind::Buffer);
    glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer.Name());
    glBufferData(GL_ARRAY_BUFFER, data.vertices.size() * sizeof(float), data.vertices.data(), GL_STATIC_DRAW);
    // The vertex array remembers this binding, so it must be bound first; Draw then binds nothing
    // else.
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer.Name());
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, data.indices.size() * sizeof(uint32_t), data.indices.data(), GL_STATIC_DRAW);

    size_t offset = 0, row = RowLength(data.attributes) * sizeof(float);
    for (unsigned location = 0; location < data.attributes.size(); location++) {
        glEnableVertexAttribArray(location);
        // This also records the buffer bound to GL_ARRAY_BUFFER. For {3, 2} a row is 20 bytes,
        // with offsets 0 and 12.
        glVertexAttribPointer(location, data.attributes[location], GL_FLOAT, false, int(row),
                              reinterpret_cast<const void*>(offset));
        offset += data.attributes[location] * sizeof(float);
    }
    changed = false;
}

} // namespace lumora
