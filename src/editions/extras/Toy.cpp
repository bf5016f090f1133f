#include "editions/extras/Toy.h"

#include "engine/graphics/Drawable.h"

#include <glm/gtx/compatibility.hpp>

namespace lumora {

Toy& Toy::Paint(const Colour& colour) {
    auto same = std::ranges::find(parts, colour, &Part::colour);
    if (same == parts.end())
        parts.push_back({colour, {}});
    else
        std::rotate(same, same + 1, parts.end());
    return *this;
}

void Toy::AddFace(glm::vec3 a, glm::vec3 b, glm::vec3 c, glm::vec3 d, glm::vec3 normal) {
    Mesh::Data& data = parts.back().shape.data;
    auto first = uint32_t(data.vertices.size() / 6);
    for (glm::vec3 corner : {a, b, c, d})
        data.vertices.insert(data.vertices.end(), {corner.x, corner.y, corner.z, normal.x, normal.y, normal.z});
    for (uint32_t corner : {0, 1, 2, 0, 2, 3}) data.indices.push_back(first + corner);
}

Toy& Toy::Box(glm::vec3 centre, glm::vec3 size, const glm::quat& turn) {
    for (int axis = 0; axis < 3; axis++)
        for (float side : {-1.f, 1.f}) {
            glm::vec3 out(0), across(0), up(0);
            out[axis] = side * size[axis] / 2;
            across[(axis + 1) % 3] = size[(axis + 1) % 3] / 2;
            up[(axis + 2) % 3] = side * size[(axis + 2) % 3] / 2;
            auto corner = [&](glm::vec3 place) { return centre + turn * (out + place); };
            AddFace(corner(-across - up), corner(across - up), corner(across + up), corner(up - across),
                    turn * glm::normalize(out));
        }
    return *this;
}

Toy& Toy::Tube(std::vector<Tubes::Bead> beads) {
    parts.back().shape.AddRounded(std::move(beads));
    return *this;
}

Toy& Toy::Disc(glm::vec3 place, float radius, float height) {
    parts.back().shape.AddDisc(place, radius, height);
    return *this;
}

Toy& Toy::Ring(glm::vec3 centre, float radius, float thickness) {
    std::vector<float>& vertices = parts.back().shape.data.vertices;
    size_t first = vertices.size();
    parts.back().shape.AddRing(radius, thickness);
    for (size_t i = first; i < vertices.size(); i += 6)
        for (int axis = 0; axis < 3; axis++) vertices[i + size_t(axis)] += centre[axis];
    return *this;
}

Toy& Toy::Wheel(glm::vec3 centre, float radius, float width) {
    std::vector<float>& vertices = parts.back().shape.data.vertices;
    size_t first = vertices.size();
    Disc({centre.y, centre.x - width / 2, centre.z}, radius, width);
    // Swap x and y to turn the flat disc upright.
    for (size_t i = first; i < vertices.size(); i += 3) std::swap(vertices[i], vertices[i + 1]);
    return *this;
}

Toy& Toy::Band(const std::vector<glm::vec3>& way, float right, float width) {
    const glm::vec3 up(0, 1, 0);
    auto at = [&](size_t i, float offset) {
        glm::vec3 along = way[(i + 1) % way.size()] - way[(i + way.size() - 1) % way.size()];
        return way[i % way.size()] + Normalised(glm::cross(up, along)) * offset;
    };
    for (size_t i = 0; i < way.size(); i++)
        AddFace(at(i, right - width / 2), at(i + 1, right - width / 2), at(i + 1, right + width / 2),
                at(i, right + width / 2), up);
    return *this;
}

Object& Toy::AddTo(Object& parent, std::string name) const {
    Object& toy = Object::Create(std::move(name), parent);
    for (const Part& part : parts) {
        auto& drawn = Object::Create("Part", toy).Add<MeshRenderer>();
        drawn.mesh = std::make_shared<Mesh>(part.shape.data);
        drawn.material = Tubes::Surface(part.colour);
    }
    return toy;
}

} // namespace lumora
