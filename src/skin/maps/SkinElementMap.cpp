#include "skin/maps/SkinElementMap.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/values/ColourText.h"
#include "foundation/values/RecordValues.h"
#include "media/maps/MapFurniture.h"
#include "media/maps/MapWatcher.h"
#include "skin/elements/SkinElement.h"
#include "skin/maps/FloorPlan.h"
#include "skin/reading/SkinCreator.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>

namespace lumora {

namespace {

constexpr Colour blankEarth{0.9f, 0.89f, 0.87f, 1};

void AddFloorPlanMarkers(MapMarkers& markers, const std::string& id, glm::dvec2 extent) {
    for (auto& nodes : TourState::open.eyeNodePairs) {
        // Both eyes' nodes may be on the plan, but they are a single place.
        bool added = false;
        for (auto& node : nodes) {
            if (added) break;
            for (const Record& place : TourState::RecordsOf(TourState::open.mapCoordsDict, node)) {
                if (place["mapid"] != id) continue;
                glm::dvec2 percent(GetDictFloat(place, "x_floorplan_percent"),
                                   GetDictFloat(place, "y_floorplan_percent"));
                markers.Add(nodes.front(), extent * percent / 100.0);
                added = true;
            }
        }
    }
}

} // namespace

void SkinElementMap::InitElement() {
    SkinElement& element = Element();
    mapId = element.elementDict.GetDictString("mapid");
    isFloorplan = element.elementDict.GetDictBool("isfloorplan");
    if (isFloorplan) ShowMap(mapId);
    if (element.elementDict.GetDictBool(isFloorplan ? "mapswitchfloorplans" : "mapcenternode"))
        SkinEvents::RegisterElementEvent(element, "nodechanged", "generic", [this] {
            if (isFloorplan)
                ShowCurrentMap();
            else if (ActiveAndEnabled())
                CenterNode();
        });
}

void SkinElementMap::Update() {
    if (!Element().initialized || !SkinLoadState::skinParsed) return;
    if (!isFloorplan) return InitializeMapDisplay();
    if (floorPlanImagesDict.contains(floorPlanId)) return;
    if (const Record* map = TourState::open.mapsDict.Find(floorPlanId)) CreateFloorPlan(*map);
}

SkinElementMap::PictureState SkinElementMap::GetPictureState() const {
    using enum MapTiles::State;
    const MapTiles* tiles = isFloorplan ? GetObject().GetBelow<MapTiles>() : nullptr;
    if (!tiles) return PictureState::None;
    if (tiles->Has(Loading)) return PictureState::Loading;
    if (tiles->Has(Shown)) return PictureState::Shown;
    return tiles->Has(Failed) ? PictureState::Failed : PictureState::None;
}

SkinElementMap::Parts SkinElementMap::CreateView(const std::string& name, const Colour& ground) {
    SkinElement& element = Element();
    MapView& view = MapView::Create("View", element.AddGraphic(name));
    view.GetObject().Add<MapWatcher>();
    MapTiles& tiles = MapTiles::Create(view, ground);
    tiles.SetRadii(element.CornerRadii());
    tiles.Get<Plate>()->pointerTarget = !element.advanced.permeable;
    if (element.elementDict.GetDictBool("mapcontrols") && !element.advanced.permeable) AddMapControls(view);
    return {view, tiles, MapMarkers::Create(view, element)};
}

// Floor plans.

void SkinElementMap::ShowMap(std::string_view loadId) {
    if (!isFloorplan)
        return Log::Info("[SkinElementMap ShowMap] Action ignored: {} is an online map", Element().skin_id);
    std::string wanted =
        loadId == "_firstfloorplan" ? TourState::open.tourDict["first_floorplan"] : std::string(loadId);
    int count = 0;
    for (auto& [id, map] : TourState::open.mapsDict)
        if (map["type"] == "file" && (count++ == 0 || id == wanted)) floorPlanId = id;
    for (auto& [id, plan] : floorPlanImagesDict)
        if (plan) plan->SetActive(id == floorPlanId);

    // Written last, since the skin may react to these variables by choosing another plan.
    SkinVariables::SetVariableValue("lumo_map_count", VariableOperation::Set, std::to_string(count), true);
    const Record* map = floorPlanId == wanted ? TourState::open.mapsDict.Find(wanted) : nullptr;
    if (!map) return Log::Info("[SkinElementMap ShowMap] The tour has no floor plan {:.60}", wanted);
    SkinVariables::SetVariableValue("lumo_map_title", VariableOperation::Set, std::string((*map)["title"]), true);
}

void SkinElementMap::ShowCurrentMap() {
    const TourState::Records& places = TourState::RecordsOf(TourState::open.mapCoordsDict, NodeState::currentNodeId);
    ShowMap(places.empty() ? mapId : places.front()["mapid"]);
}

void SkinElementMap::CreateFloorPlan(const Record& map) {
    const ElementProperties& own = Element().elementDict;
    Ref<Object>& made = floorPlanImagesDict[floorPlanId];
    auto plan = FloorPlan::Read(map, own.GetDictBool("simplefloorplan"));
    if (!plan) return SkinCreator::ReportMistake(fmt::format("The floor plan \"{:.60}\" has no size", floorPlanId));

    Colour ground = map["bgcolor"].empty() ? Colour(0, 0, 0, 1) : GetColorFromString(map["bgcolor"]);
    auto [view, tiles, markers] = CreateView("FloorPlan_" + Replace(floorPlanId, "/", "_"), ground);
    made = view.GetObject().Parent();
    glm::vec2 anchor = AnchorPoint(own.GetDictInt("floorplanalignment"));
    view.SetZoomRange(0, plan->fullZoom + 0.5f);
    view.SetSheet(plan->tiles.extent, {anchor.x, 1 - anchor.y});
    tiles.SetSource(plan->tiles);
    tiles.onFailed.Add(*this, [id = floorPlanId] {
        SkinCreator::ReportMistake(fmt::format("A picture of the floor plan \"{:.60}\" can't be shown", id));
    });
    AddFloorPlanMarkers(markers, floorPlanId, plan->tiles.extent);
}

// Maps of the earth.

void SkinElementMap::InitializeMapDisplay() {
    // The provider's key may stand in the tour's information file.
    if (!freshlySeen || !TourState::ggInfoReady || !ActiveAndEnabled()) return;
    freshlySeen = false;
    if (!online) {
        auto [view, tiles, markers] = CreateView("OnlineMap", blankEarth);
        online = view.GetObject().Add<MapManager>();
        online->InitializeMap(Element(), tiles, markers);
    }
    online->MapSetFilter(currentFilter);
    online->ShowFirstView();
    // The node may have changed while the map was hidden.
    if (Element().elementDict.GetDictBool("mapcenternode")) online->CenterOnNode(NodeState::currentNodeId);
}

MapManager* SkinElementMap::ReadyOnlineMap(std::string_view caller) {
    // The action before this one may have shown the map.
    if (!isFloorplan && Element().initialized) InitializeMapDisplay();
    if (online && !freshlySeen) return online.Get();
    Log::Info("[SkinElementMap {}] Action ignored: {} is {}", caller, Element().skin_id,
              isFloorplan ? "a floor plan" : "not shown");
    return nullptr;
}

void SkinElementMap::CenterNode() {
    if (auto* map = ReadyOnlineMap("CenterNode")) map->CenterOnNode(NodeState::currentNodeId);
}

void SkinElementMap::MapSetZoom(float zoom) {
    if (auto* map = ReadyOnlineMap("MapSetZoom")) map->View().SmoothZoomTo(zoom);
}

void SkinElementMap::MapZoomIn() {
    if (auto* map = ReadyOnlineMap("MapZoomIn")) map->View().SmoothZoomBy(1);
}

void SkinElementMap::MapZoomOut() {
    if (auto* map = ReadyOnlineMap("MapZoomOut")) map->View().SmoothZoomBy(-1);
}

void SkinElementMap::MapZoomBounds() {
    if (auto* map = ReadyOnlineMap("MapZoomBounds")) map->MapZoomBounds();
}

void SkinElementMap::MapSetFilter(std::string_view filter) {
    currentFilter = filter;
    if (auto* map = ReadyOnlineMap("MapSetFilter")) map->MapSetFilter(filter);
}

} // namespace lumora
