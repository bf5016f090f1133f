#pragma once

#include "engine/graphics/Material.h"
#include "engine/graphics/Mesh.h"

namespace lumora {

/// A smooth shape that is made of tubes: all that controllers and hands need.
class Tubes {
public:
    /// A place on a tube's way, and how thick it is there.
    struct Bead {
        glm::vec3 place;
        float radius;
    };
    /// With half a ball on each end.
    Tubes& AddRounded(std::vector<Bead> beads);
    /// Lies flat on top of this place, with a soft edge.
    Tubes& AddDisc(glm::vec3 place, float radius, float height);
    /// Lies flat around the origin.
    Tubes& AddRing(float radius, float thickness);

    /// Lit from above and from the viewer, whatever a tour's light is.
    static MaterialPtr Surface(const Colour& colour);
    /// Places and normals.
    Mesh::Data data{.attributes = {3, 3}};

private:
    /// One ring of corners; its surface leans forward by so much, from -1 to 1.
    struct Hoop {
        Bead bead;
        glm::vec3 along;
        float lean = 0;
    };
    Tubes& Add(const std::vector<Hoop>& hoops);
};

} // namespace lumora
