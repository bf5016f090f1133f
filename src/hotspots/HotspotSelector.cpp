#include "hotspots/HotspotSelector.h"

#include "hotspots/areas/PolygonHandler.h"
#include "hotspots/marks/HotspotMark.h"
#include "hotspots/opened/ExternalTour.h"
#include "ui/look/Look.h"

#include <map>

namespace lumora {

namespace {

std::map<std::string, HotspotDress, std::less<>> hotspotMatchList;
HotspotDress defaultHotspot;

/// The sign for this mode; none when the mode has no sign of its own.
std::optional<HotspotMark::Sign> OwnSign(std::string_view mode) {
    namespace Icon = Look::Icon;
    static constexpr std::pair<std::string_view, HotspotMark::Sign> signs[] = {
        {"xml", {true, Icon::otherTour}}, {"tour", {true, Icon::otherTour}}, {"info", {false, Icon::text}},
        {"none", {false, Icon::text}},    {"image", {false, Icon::picture}}, {"video", {false, Icon::play}},
        {"audio", {false, Icon::sound}},  {"pdf", {false, Icon::document}}};
    if (mode.starts_with("question")) return HotspotMark::Sign{};
    for (auto& [known, sign] : signs)
        if (known == mode) return sign;
    return {};
}

HotspotMark::Sign SignOf(std::string_view mode) {
    if (auto own = OwnSign(mode)) return *own;
    if (mode == "node") return {true, Look::Icon::nextPlace};
    return {false, mode == "url" ? Look::Icon::webPage : mode == "menu" ? Look::Icon::menu : Look::Icon::command};
}

HotspotVR& AddHotspot(Object& object, HotspotType type, std::string_view mode) {
    auto& hotspot = object.Add<HotspotVR>();
    hotspot.hotspotType = type;
    if (mode == "tour") object.Add<ExternalTour>();
    return hotspot;
}

HotspotTemplate MarkTemplate(const std::string& mode, const HotspotDress& dress = {}) {
    return [mode, dress](const std::string& name, Object& parent) -> HotspotVR& {
        auto& hotspot = AddHotspot(Object::Create(name, parent), HotspotType::Normal, mode);
        auto& mark = HotspotMark::Create(Object::Create("Visual", hotspot.GetObject()), SignOf(mode));
        if (dress) dress(mark);
        return hotspot;
    };
}

/// Makes areas without a shape: the caller adds the corners.
HotspotTemplate AreaTemplate(const std::string& mode) {
    return [mode](const std::string& name, Object& parent) -> HotspotVR& {
        auto& hotspot = AddHotspot(Object::Create(name, parent), HotspotType::Poly, mode);
        auto& area = Object::Create("Visual", hotspot.GetObject()).Add<PolygonHandler>();
        area.onHoverChanged.Add(hotspot,
                                [&hotspot](bool on) { on ? hotspot.MyPointerEnter() : hotspot.MyPointerLeave(); });
        area.OnClicked.Add(hotspot, [&hotspot] { hotspot.MyClick(); });
        return hotspot;
    };
}

HotspotVR& CreateArrow(const std::string& name, Object& parent) {
    auto& hotspot = AddHotspot(Object::Create(name, parent), HotspotType::Arrow, "node");
    HotspotMark::CreateArrow(Object::Create("Visual", hotspot.GetObject()));
    return hotspot;
}

} // namespace

HotspotTemplate HotspotSelector::GetHotspotTemplate(const Record& hotspotData, HotspotType hotspotType) {
    const std::string &mode = hotspotData["x_mode"], &skinId = hotspotData["skinid"];
    if (hotspotType == HotspotType::Poly) return AreaTemplate(mode);
    if (auto own = hotspotMatchList.find(skinId); own != hotspotMatchList.end() && !skinId.empty())
        return MarkTemplate(mode, own->second);
    if (mode == "node" && hotspotType == HotspotType::Arrow) return CreateArrow;
    return OwnSign(mode) ? MarkTemplate(mode) : MarkTemplate(mode, defaultHotspot);
}

HotspotVR& HotspotSelector::CreateNested(const Record& hotspotData, const std::string& name, Rectangle& parent) {
    Rectangle& row = *Look::AddRow(name, parent).Get<Rectangle>();
    auto& hotspot = AddHotspot(row.GetObject(), HotspotType::Normal, hotspotData["x_mode"]);
    HotspotMark::CreateInRow(row, SignOf(hotspotData["x_mode"]));
    return hotspot;
}

void HotspotSelector::SetHotspot(std::string_view skinId, HotspotDress dress) {
    hotspotMatchList[std::string(skinId)] = std::move(dress);
}

void HotspotSelector::ClearHotspotList() { hotspotMatchList.clear(); }

void HotspotSelector::SetDefaultHotspot(HotspotDress dress) { defaultHotspot = std::move(dress); }

} // namespace lumora
