#include "learning/quiz/LocateSelection.h"

#include "engine/scene/World.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/areas/PolygonHandler.h"
#include "scripts/ElementControl.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinElement.h"
#include "skin/pointers/SkinPolygonHandler.h"
#include "state/tour/NodeObjects.h"

namespace lumora {

namespace {

LocateSelection::Area DescribeArea(PolygonHandler& polygon) {
    LocateSelection::Area area{polygon, polygon.polygonId};
    const Record* values = nullptr;
    if (auto* inSkin = polygon.GetObject().GetAbove<SkinPolygonHandler>()) values = &inSkin->Element().hotspot->dict;
    if (auto* plain = polygon.GetObject().GetAbove<HotspotVR>()) values = &plain->hotspotDict;
    area.title = values && !(*values)["title"].empty() ? (*values)["title"] : area.id;
    if (values) area.description = (*values)["description"];
    return area;
}

/// Whether the skin hides all areas by a variable: a question needs them all the same, unless a script has hidden this
/// area too.
bool IsHiddenBySkin(const PolygonHandler& polygon) {
    if (polygon.GetObject().Active()) return false;
    auto* inSkin = polygon.GetObject().GetAbove<SkinPolygonHandler>();
    return inSkin && !inSkin->Get<ElementControl>()->Hidden();
}

} // namespace

void LocateSelection::Begin(const Object& question) {
    End();
    // Hotspots are moved far out of view. So it does not matter whether a script has hidden them.
    static constexpr glm::vec3 localHidePosition{0, -1000, 0};
    for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>()) {
        Object& object = hotspot->GetObject();
        if (hotspot->hotspotType == HotspotType::Poly || &object == &question) continue;
        undoing.emplace_back([moved = Ref(object), place = object.LocalPosition()] {
            if (moved) moved->SetLocalPosition(place);
        });
        object.SetLocalPosition(object.LocalPosition() + localHidePosition);
    }
    for (auto& [id, element] : SkinGlobals::PanoElementsDict) {
        if (!element || !element->rootCanvasHolder || &element->GetObject() == &question) continue;
        element->rootCanvasHolder->hiddenForQuestion = true;
        undoing.emplace_back([holder = element->rootCanvasHolder] {
            if (holder) holder->hiddenForQuestion = false;
        });
    }
    for (PolygonHandler* polygon : World::Get().All<PolygonHandler>(true)) {
        bool hidden = IsHiddenBySkin(*polygon);
        if (!hidden && !polygon->ActiveAndEnabled()) continue;
        undoing.emplace_back([area = Ref(polygon), mode = polygon->GetMode(), hidden] {
            if (!area) return;
            area->SetMode(mode, true);
            if (hidden) area->GetObject().SetActive(false);
        });
        if (hidden) polygon->GetObject().SetActive(true);
        polygon->SetMode(PolygonHandler::Mode::Interactive, true);
    }
}

void LocateSelection::End() {
    selected.clear();
    for (auto& undo : std::exchange(undoing, {})) undo();
}

PolygonHandler* LocateSelection::PolygonOf(const Object& object) {
    if (auto* inSkin = object.GetAbove<SkinPolygonHandler>()) return &inSkin->Polygon();
    auto* hotspot = object.GetAbove<HotspotVR>();
    return hotspot ? hotspot->GetObject().GetBelow<PolygonHandler>() : nullptr;
}

void LocateSelection::SelectPoly(Object& object, bool several) {
    PolygonHandler* polygon = PolygonOf(object);
    if (!polygon) return;
    if (several && std::ranges::count(selected, polygon->polygonId, &Area::id) > 0)
        return DeselectPoly(polygon->polygonId);
    if (!several)
        for (Area& before : std::exchange(selected, {}))
            if (before.polygon) before.polygon->SetMode(PolygonHandler::Mode::Interactive, true);
    selected.push_back(DescribeArea(*polygon));
    polygon->SetMode(PolygonHandler::Mode::Visible, true);
    onChanged();
}

void LocateSelection::DeselectPoly(std::string_view polyId) {
    auto found = std::ranges::find(selected, polyId, &Area::id);
    if (found == selected.end()) return;
    if (found->polygon) found->polygon->SetMode(PolygonHandler::Mode::Interactive, true);
    selected.erase(found);
    onChanged();
}

std::vector<std::string> LocateSelection::SelectedIds() const {
    std::vector<std::string> ids;
    for (const Area& area : selected) ids.push_back(area.id);
    return ids;
}

} // namespace lumora
