#include "hotspots/HotspotSelector.h"

#include "hotspots/StereoTriangulator.h"
#include "hotspots/areas/PolygonHandler.h"
#include "hotspots/opened/ExternalTour.h"
#include "state/tour/TourState.h"
#include "ui/dialogs/HotspotMenu.h"
#include "ui/look/Look.h"

#include <map>

namespace lumora {

namespace {

std::map<std::string, HotspotDress, std::less<>> hotspotMatchList;
HotspotDress defaultHotspot;

HotspotVR& AddHotspot(Object& object, HotspotType type, const HotspotMode* mode) {
    auto& hotspot = object.Add<HotspotVR>();
    hotspot.hotspotType = type;
    if (mode == &HotspotModes::tour) object.Add<ExternalTour>();
    return hotspot;
}

HotspotTemplate MarkTemplate(const HotspotMode* mode, const HotspotDress& dress = {}) {
    return [mode, dress](const std::string& name, Object& parent) -> HotspotVR& {
        auto& hotspot = AddHotspot(Object::Create(name, parent), HotspotType::Normal, mode);
        auto& mark = HotspotMark::Create(Object::Create("Visual", hotspot.GetObject()), mode->sign);
        if (dress) dress(mark);
        return hotspot;
    };
}

/// Makes areas without a shape: the caller adds the corners.
HotspotTemplate AreaTemplate(const HotspotMode* mode) {
    return [mode](const std::string& name, Object& parent) -> HotspotVR& {
        auto& hotspot = AddHotspot(Object::Create(name, parent), HotspotType::Poly, mode);
        auto& area = Object::Create("Visual", hotspot.GetObject()).Add<PolygonHandler>();
        area.onHoverChanged.Add(hotspot,
                                [&hotspot](bool on) { on ? hotspot.MyPointerEnter() : hotspot.MyPointerLeave(); });
        area.OnClicked.Add(hotspot, [&hotspot, &area] {
            if (area.Cause().second) return;
            HotspotMenu::GiveWay();
            hotspot.MyClick();
        });
        return hotspot;
    };
}

HotspotVR& CreateArrow(const std::string& name, Object& parent) {
    auto& hotspot = AddHotspot(Object::Create(name, parent), HotspotType::Arrow, &HotspotModes::node);
    HotspotMark::CreateArrow(Object::Create("Visual", hotspot.GetObject()));
    return hotspot;
}

} // namespace

HotspotTemplate HotspotSelector::GetHotspotTemplate(const Record& hotspotData, HotspotType hotspotType) {
    const HotspotMode* mode = HotspotMode::Of(hotspotData);
    const std::string& skinId = hotspotData["skinid"];
    if (hotspotType == HotspotType::Poly) return AreaTemplate(mode);
    if (auto own = hotspotMatchList.find(skinId); own != hotspotMatchList.end() && !skinId.empty())
        return MarkTemplate(mode, own->second);
    if (mode == &HotspotModes::node && hotspotType == HotspotType::Arrow) return CreateArrow;
    return MarkTemplate(mode, mode->takesDefaultLook ? defaultHotspot : HotspotDress());
}

HotspotVR& HotspotSelector::MakeUnseen(const Record& hotspotData, const std::string& nodeId, Object& object) {
    auto& hotspot = AddHotspot(object, HotspotType::Poly, HotspotMode::Of(hotspotData));
    hotspot.hotspotDict = hotspotData;
    hotspot.nodeId = nodeId;
    hotspot.nodeSetIndex = TourState::NodeSetIndex(nodeId);
    auto place = StereoTriangulator::WrittenPlace(hotspotData, nodeId);
    std::tie(hotspot.pan, hotspot.tilt, hotspot.distance) = std::tie(place.pan, place.tilt, place.distance);
    return hotspot;
}

HotspotVR& HotspotSelector::CreateNested(const Record& hotspotData, const std::string& name, Rectangle& parent) {
    Rectangle& row = *Look::AddRow(name, parent).Get<Rectangle>();
    const HotspotMode* mode = HotspotMode::Of(hotspotData);
    auto& hotspot = AddHotspot(row.GetObject(), HotspotType::Normal, mode);
    HotspotMark::CreateInRow(row, mode->sign);
    return hotspot;
}

void HotspotSelector::SetHotspot(std::string_view skinId, HotspotDress dress) {
    hotspotMatchList[std::string(skinId)] = std::move(dress);
}

void HotspotSelector::ClearHotspotList() { hotspotMatchList.clear(); }

void HotspotSelector::SetDefaultHotspot(HotspotDress dress) { defaultHotspot = std::move(dress); }

} // namespace lumora
