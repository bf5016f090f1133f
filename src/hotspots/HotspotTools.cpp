#include "hotspots/HotspotTools.h"

#include "engine/scene/World.h"
#include "foundation/edition/Customization.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/opened/DescriptionHandler.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/TourState.h"
#include "ui/look/DrawingOrder.h"

namespace lumora {

bool HotspotTools::IsWanted(const Record& hotspot) {
    const AppSettings& settings = Customization::Get().appSettings;
    const HotspotMode* mode = HotspotMode::Of(hotspot);
    const std::string& address = hotspot["x_url"];
    if (mode == &HotspotModes::model) return false;
    if (TourState::tourXmlType == "krpano" && hotspot["x_enabled"] == "false") return false;
    if (mode == &HotspotModes::node) {
        auto target = TourState::open.panoDict.find(hotspot["x_targetnode"]);
        return target != TourState::open.panoDict.end() && target->second["invalid"].empty();
    }
    if (mode == &HotspotModes::tour && settings.blockOnlineTours)
        return address.starts_with("file://") || address.starts_with("storage://");
    return mode != &HotspotModes::url || settings.allowWeb;
}

bool HotspotTools::AllWait(const std::string& nodeId) {
    return TourState::NodeValues(nodeId)["userdata_tags"].find("hidehotspots") != std::string::npos;
}

void HotspotTools::CloseOpenHotspots(const HotspotVR* exceptThisOne) {
    if (!Customization::Get().appSettings.closeOpenHotspots) return;
    // When a hotspot in a description is clicked, the hotspot with that description must stay open.
    const HotspotVR* holder = exceptThisOne ? exceptThisOne->parentHotspot.Get() : nullptr;
    for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>())
        if (hotspot != exceptThisOne && hotspot != holder && hotspot->IsOpen() && !hotspot->IsDestroyed())
            hotspot->MyClick();
}

const Object* HotspotTools::ForemostPanel() {
    auto hotspots = NodeObjects::All<HotspotVR>();
    auto open = std::ranges::find_if(hotspots, &HotspotVR::IsOpen);
    if (open == hotspots.end()) return nullptr;
    const Object* foremost = nullptr;
    for (auto* panel : World::Get().All<DescriptionHandler>()) {
        if (!panel->Panel().GetObject().Active()) continue;
        const Object& object = panel->GetObject();
        if (!foremost || DrawingOrder::Of(*foremost) < DrawingOrder::Of(object)) foremost = &object;
    }
    return foremost ? foremost : &(*open)->GetObject();
}

void HotspotTools::CloseAll() {
    auto open = NodeObjects::All<HotspotVR>();
    std::erase_if(open, [](HotspotVR* hotspot) { return !hotspot->IsOpen(); });
    // What one of them opens when it closes, such as a question after a text, stays.
    for (HotspotVR* hotspot : open)
        if (hotspot->IsOpen() && !hotspot->IsDestroyed()) hotspot->CloseDescription();
}

} // namespace lumora
