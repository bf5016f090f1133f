#include "xr/pointing/ObjectChecker.h"

#include "engine/graphics/Drawable.h"

namespace lumora {

void ObjectChecker::Show(const Colour& colour) {
    auto* renderer = Get<MeshRenderer>();
    if (!renderer || !renderer->material) return;
    renderer->material = renderer->material->Copy(); // others may share it
    renderer->material->Set("_Colour", colour);
}

} // namespace lumora
