#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"

#include <string>
#include <string_view>

namespace lumora {

/// A picture of a node that waits unseen, and fades in while it is pointed at, or a hotspot that names it.
class ImageFunctions : public Component, public PointerHover {
public:
    /// On the overlay's own object.
    ImageFunctions(std::string id, std::string linkedOverlayName, Graphic& picture);
    void OnPointerEnter(PointerEvent&) override { HoverBothEyes(true); }
    void OnPointerExit(PointerEvent&) override { HoverBothEyes(false); }
    /// For a hotspot with "_showonhover:plan" in its id: all those with "plan" in theirs.
    static void HoverThoseNamedBy(std::string_view hotspotId, bool hovered);

private:
    void HoverBothEyes(bool hovered);
    void SetHovered(bool hovered);

    std::string id, linkedOverlayName;
    Ref<Graphic> picture;
};

} // namespace lumora
