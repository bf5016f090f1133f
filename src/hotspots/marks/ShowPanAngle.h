#pragma once

#include "engine/ui/Graphic.h"
#include "hotspots/HotspotVR.h"

namespace lumora {

/// For who looks into a tour with "useDebugHUD": says below a hotspot's mark at which pan it opens the next node.
class ShowPanAngle : public Component {
public:
    /// Nothing without that switch, and for a hotspot that names no pan.
    static void AddTo(HotspotVR& hotspot, const Object& mark);
    explicit ShowPanAngle(HotspotVR& hotspot) : parentHotspot(hotspot) {}
    void Update() override;

private:
    Ref<HotspotVR> parentHotspot;
};

} // namespace lumora
