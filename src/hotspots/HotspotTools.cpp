#include "hotspots/HotspotTools.h"

#include "foundation/edition/Customization.h"
#include "hotspots/HotspotVR.h"
#include "state/tour/NodeObjects.h"

namespace lumora {

void HotspotTools::CloseOpenHotspots(const HotspotVR* exceptThisOne) {
    if (!Customization::Get().appSettings.closeOpenHotspots) return;
    // When a hotspot in a description is clicked, the hotspot with that description must stay open.
    const HotspotVR* holder = exceptThisOne ? exceptThisOne->parentHotspot.Get() : nullptr;
    for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>())
        if (hotspot != exceptThisOne && hotspot != holder && hotspot->IsOpen() && !hotspot->IsDestroyed())
            hotspot->MyClick();
}

bool HotspotTools::AnyOpen() { return std::ranges::any_of(NodeObjects::All<HotspotVR>(), &HotspotVR::IsOpen); }

void HotspotTools::CloseAll() {
    for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>())
        if (hotspot->IsOpen() && !hotspot->IsDestroyed()) hotspot->CloseDescription();
}

} // namespace lumora
