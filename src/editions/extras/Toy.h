#pragma once

#include "engine/scene/Object.h"
#include "xr/controllers/Tubes.h"

#include <string>
#include <vector>

namespace lumora {

/// A small model made of boxes, tubes and wheels in plain colours. Sizes are in metres; the model stands on the ground
/// and faces along z.
class Toy {
public:
    /// Sets the colour of the parts that follow. All parts of one colour are drawn together.
    Toy& Paint(const Colour& colour);
    Toy& Box(glm::vec3 centre, glm::vec3 size, const glm::quat& turn = {1, 0, 0, 0});
    /// A tube with rounded ends.
    Toy& Tube(std::vector<Tubes::Bead> beads);
    /// A flat disc that stands on `place`.
    Toy& Disc(glm::vec3 place, float radius, float height);
    Toy& Ring(glm::vec3 centre, float radius, float thickness);
    /// A wheel whose axle is along x.
    Toy& Wheel(glm::vec3 centre, float radius, float width);
    /// A flat band along a closed path, shifted to the right by `right`.
    Toy& Band(const std::vector<glm::vec3>& way, float right, float width);

    /// Adds the finished model as a new object.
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
