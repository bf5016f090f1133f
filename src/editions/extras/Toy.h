#pragma once

#include "engine/scene/Object.h"
#include "xr/controllers/Tubes.h"

#include <string>
#include <vector>

namespace lumora {

/// A small model put together in code: boxes, tubes and wheels in plain colours. Metres; it stands on the ground and
/// looks along z.
class Toy {
public:
    /// What follows has this colour. Each colour is drawn in one go.
    Toy& Paint(const Colour& colour);
    Toy& Box(glm::vec3 centre, glm::vec3 size, const glm::quat& turn = {1, 0, 0, 0});
    /// Rounded at both ends.
    Toy& Tube(std::vector<Tubes::Bead> beads);
    /// They lie flat; the disc on top of its place.
    Toy& Disc(glm::vec3 place, float radius, float height);
    Toy& Ring(glm::vec3 centre, float radius, float thickness);
    /// Its axle lies along x.
    Toy& Wheel(glm::vec3 centre, float radius, float width);
    /// A flat band along a closed way, so far to its right.
    Toy& Band(const std::vector<glm::vec3>& way, float right, float width);

    /// A new object with all that was built.
    Object& AddTo(Object& parent, std::string name) const;

private:
    struct Part {
        Colour colour;
        Tubes shape;
    };
    void AddFace(glm::vec3 a, glm::vec3 b, glm::vec3 c, glm::vec3 d, glm::vec3 normal);
    std::vector<Part> parts;
};

} // namespace lumora
