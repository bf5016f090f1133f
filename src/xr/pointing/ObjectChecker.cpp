#include "xr/pointing/ObjectChecker.h"

#include "engine/graphics/Drawable.h"

namespace lumora {

void ObjectChecker::Show(const Colour& colour) {
    auto* renderer = Get<MeshRenderer>();
    if (!renderer || !renderer->material) return;
    renderer->material = renderer->material->Copy(); // other objects may share the material
    renderer->material->Set("_Colour", colour);
}

} // namespace lumora
