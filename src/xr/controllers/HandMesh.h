#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/xr/HeadsetState.h"

namespace lumora {

/// Draws a bare hand around its joints. Its object stands at the middle of the room.
class HandMesh : public Drawable {
public:
    HandMesh(Side hand, const Colour& colour);
    void Collect(const Camera& camera, DrawList& list) override;

private:
    Side hand;
    MaterialPtr material;
    Mesh mesh{{}};
    /// The frame for which the mesh was made last: both eyes see the same mesh.
    long shapedInFrame = 0;
};

} // namespace lumora
