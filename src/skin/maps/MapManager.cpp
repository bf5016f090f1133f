/*
 * Prepares an online map and steers its view. InitializeMap must come first: it takes the limits,
 * adds the markers and chooses a provider, whose tiles the routine AskProvider then hands to the
 * view. The provider is held only until that is done, so its presence tells OnEnable whether there
 * is still work to do. ShowFirstView and MapZoomBounds then place the view by the limits and the
 * visible markers.
 */
#include "skin/maps/MapManager.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/values/RecordValues.h"
#include "media/maps/MapFurniture.h"
#include "media/maps/WebMercator.h"
#include "skin/elements/SkinElement.h"
#include "skin/reading/SkinCreator.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>

namespace lumora {

// An exact id also matches a floor plan, while "_firstmap" takes the first map that is not one.
// The result points into TourState's own data and must not outlive it.
static const Record* OnlineMapOfTour(std::string_view id) {
    for (auto& [own, map] : TourState::open.mapsDict)
        if (own == id || (id == "_firstmap" && map["type"] != "file")) return &map;
    return nullptr;
}

void MapManager::InitializeMap(SkinElement& mapElement, MapTiles& ownTiles, MapMarkers& ownMarkers) {
    tiles = ownTiles;
    markers = ownMarkers;
    mapInitZoom = mapElement.elementDict.GetDictFloat("mapinitzoom");
    const Record* map = OnlineMapOfTour(mapElement.elementDict.GetDictString("mapid"));
    if (map) SetLimits(*map);
    for (auto& nodes : TourState::open.eyeNodePairs) {
        // Each group adds at most one marker, under its first id, and CenterOnNode can find it
        // only by that id.
        if (nodes.empty()) continue;
        const Record& node = TourState::NodeValues(nodes.front());
        if (auto place = WebMercator::Read(node["userdata_latitude"], node["userdata_longitude"]))
            markers->Add(nodes.front(), *place);
    }
    provider = ChooseProvider(mapElement, map);
    // An earlier OnEnable found no provider and did nothing, so a map that is already active must
    // start here.
    if (ActiveAndEnabled()) OnEnable();
}

// The tour's map decides the type if there is one, otherwise the element does. The element's own
// key comes first in both cases.
MapProvider MapManager::ChooseProvider(const SkinElement& mapElement, const Record* map) const {
    const ElementProperties& own = mapElement.elementDict;
    std::string_view type = map ? MapProvider::ResolveMapType((*map)["mapprovider"], (*map)["mapstyle"])
                                : MapProvider::ResolveMapType(own.GetDictString("mapapi"), own.GetDictString("mapid"));
    std::string key = own.GetDictString("apikey");
    // A key must only be sent to the provider to which it belongs.
    if (key.empty() && type.starts_with("google.")) key = TourState::currentVedezInfo.GetGoogleMapsApiKey();
    bool custom = type == "Custom";
    auto chosen = custom ? MapProvider::Custom(map ? (*map)["mapurltemplate"] : "") : MapProvider::OfType(type, key);
    if (chosen) return *chosen;
    SkinCreator::ReportMistake(fmt::format("The map \"{}\" has no {}, and shows OpenStreetMap", mapElement.skin_id,
                                           custom ? "address for its tiles" : "key for its provider"));
    // Dereferenced without a test, so the usual type must remain one that OfType accepts without a
    // key.
    return *MapProvider::OfType(MapProvider::usualType);
}

void MapManager::OnEnable() {
    if (provider) StartRoutine(AskProvider());
}

Routine MapManager::AskProvider() {
    if (provider->sessionRequest) {
        HttpResponse answer = co_await Http::Send(*provider->sessionRequest);
        // A refused session replaces the provider, so the lines below use the fallback's tiles and
        // attribution.
        if (!provider->TakeSession(answer)) {
            Log::Info("[MapManager] The provider gives no tiles, falling back to OpenStreetMap: {}", answer.error);
            provider = MapProvider::OfType(MapProvider::usualType);
        }
    }
    tiles->SetSource(provider->Tiles());
    if (!provider->attribution.empty()) AddMapAttribution(View(), provider->attribution);
    // Marks the work as done for OnEnable, and must stay behind the last use of the provider.
    provider.reset();
}

void MapManager::SetLimits(const Record& map) {
    if (int most = GetDictInt(map, "mapmaxzoom"); most > 0) View().SetZoomRange(1, float(most));
    // Expects latitude and longitude of the north-east corner, then of the south-west one, as in
    // "48.2|16.5|48.1|16.3". Any other count or an unreadable corner leaves the area unlimited,
    // but keeps the zoom range set above.
    auto parts = Split(map["maplimits"], "|");
    if (parts.size() != 4) return;
    auto northEast = WebMercator::Read(parts[0], parts[1]), southWest = WebMercator::Read(parts[2], parts[3]);
    if (!northEast || !southWest) return;
    limits = MapArea{*northEast, *northEast}.With(*southWest);
    View().SetLocationRange(*limits);
}

// Limits go before markers for the centre, and with neither the centre stays as it is. A negative
// first zoom goes on to MapZoomBounds, which centres on the visible markers instead.
void MapManager::ShowFirstView() {
    constexpr float usualZoom = 14;
    if (auto area = limits ? limits : markers->Bounds()) View().SetCentre(area->Centre());
    View().SetZoom(mapInitZoom >= 0 ? mapInitZoom : usualZoom);
    if (mapInitZoom < 0) MapZoomBounds();
}

void MapManager::MapZoomBounds() {
    constexpr float zoomOfOnePlace = 16, wholeContinents = 3;
    constexpr double filled = 0.8;
    auto bounds = markers->Bounds();
    if (!bounds) return;
    MapView& view = View();
    view.SetCentre(bounds->Centre());
    // A single place has an area without size, from which no zoom can be derived.
    if (bounds->min == bounds->max) return view.SmoothZoomTo(zoomOfOnePlace);
    // Dividing by 0.8 asks for an area a quarter larger, which leaves a margin around the outer
    // markers. Rounding down keeps them all in view: 11.7 becomes 11.
    float zoom = std::min(std::floor(view.ZoomFor(bounds->Size() / filled)), std::floor(MapView::mostZoom));
    view.Zoom() <= wholeContinents ? view.SetZoom(zoom) : view.SmoothZoomTo(zoom);
}

void MapManager::CenterOnNode(std::string_view nodeId) {
    // Finds markers that the filter hides, too.
    if (auto place = markers->PlaceOf(nodeId))
        View().SetCentre(*place);
    else
        Log::Warning("[MapManager CenterOnNode] No marker found for node: {}", nodeId);
}

} // namespace lumora
