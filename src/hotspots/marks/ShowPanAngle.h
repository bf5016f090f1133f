#pragma once

#include "engine/ui/Graphic.h"
#include "hotspots/HotspotVR.h"

namespace lumora {

/// For people who examine a tour with "useDebugHUD": shows below a hotspot's mark at which pan it opens the next node.
class ShowPanAngle : public Component {
public:
    /// Does nothing without that switch, and for a hotspot that names no pan.
    static void AddTo(HotspotVR& hotspot, const Object& mark);
    explicit ShowPanAngle(HotspotVR& hotspot) : parentHotspot(hotspot) {}
    void Update() override;

private:
    Ref<HotspotVR> parentHotspot;
};

} // namespace lumora
