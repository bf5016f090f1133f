#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/xr/HeadsetState.h"

namespace lumora {

/// Draws a bare hand around its joints. Its object stands where the room's middle is.
class HandMesh : public Drawable {
public:
    HandMesh(Side hand, const Colour& colour);
    void Collect(const Camera& camera, DrawList& list) override;

private:
    Side hand;
    MaterialPtr material;
    Mesh mesh{{}};
    /// Both eyes see the same one.
    long shapedInFrame = 0;
};

} // namespace lumora
