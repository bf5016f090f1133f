#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"

#include <string>
#include <string_view>

namespace lumora {

/// A picture of a node that is invisible at first, and fades in while a pointer is on it, or on a hotspot that names
/// it.
class ImageFunctions : public Component, public PointerHover {
public:
    /// Stands on the overlay's own object.
    ImageFunctions(std::string id, std::string linkedOverlayName, Graphic& picture);
    void OnPointerEnter(PointerEvent&) override { HoverBothEyes(true); }
    void OnPointerExit(PointerEvent&) override { HoverBothEyes(false); }
    /// Called for hotspots. One with "_showonhover:plan" in its id shows all pictures with "plan" in theirs.
    static void HoverThoseNamedBy(std::string_view hotspotId, bool hovered);

private:
    void HoverBothEyes(bool hovered);
    void SetHovered(bool hovered);

    std::string id, linkedOverlayName;
    Ref<Graphic> picture;
};

} // namespace lumora
