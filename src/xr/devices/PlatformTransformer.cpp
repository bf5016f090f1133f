/*
 * Copies the first entry for the build's target onto the object, and its width and height onto a
 * rectangle if the object has one. Without such an entry the object stays as it was placed.
 */
#include "xr/devices/PlatformTransformer.h"

#include "engine/ui/Rectangle.h"

#include <algorithm>

namespace lumora {

void PlatformTransformer::DoTransform() const {
    auto found = std::ranges::find(platformTransforms, LumoraConfig::Get().buildTarget, &PlatformTransform::target);
    if (found == platformTransforms.end()) return;
    if (auto* rectangle = Get<Rectangle>()) rectangle->SetSizeOffset({found->width, found->height});
    GetObject().SetLocalPosition(found->localPosition);
    GetObject().SetLocalRotation(Euler(found->localRotation));
    GetObject().SetLocalScale(found->localScale);
}

} // namespace lumora
