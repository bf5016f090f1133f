#pragma once

#include "engine/graphics/Material.h"
#include "engine/graphics/Mesh.h"

namespace lumora {

/// A smooth shape that is made of tubes: all that controllers and hands need.
class Tubes {
public:
    /// A place on the way of a tube, and the tube's radius there.
    struct Bead {
        glm::vec3 place;
        float radius;
    };
    /// Adds a tube with half a ball on both ends.
    Tubes& AddRounded(std::vector<Bead> beads);
    /// Adds a disc that lies flat on top of this place, with a soft edge.
    Tubes& AddDisc(glm::vec3 place, float radius, float height);
    /// Adds a ring that lies flat around the origin.
    Tubes& AddRing(float radius, float thickness);

    /// A material that is lit from above and from the viewer, whatever a tour's light is.
    static MaterialPtr Surface(const Colour& colour);
    /// Places and normals.
    Mesh::Data data{.attributes = {3, 3}};

private:
    /// A ring of corners. Its surface leans forward by `lean`, from -1 to 1.
    struct Hoop {
        Bead bead;
        glm::vec3 along;
        float lean = 0;
    };
    Tubes& Add(const std::vector<Hoop>& hoops);
};

} // namespace lumora
