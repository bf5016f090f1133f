#pragma once

#include "foundation/values/Record.h"
#include "skin/elements/SkinElementSubComponent.h"
#include "skin/logic/ElementRoles.h"
#include "skin/maps/MapManager.h"

#include <map>

namespace lumora {

/// The type "map": a floor plan of the tour, or a map of the earth, with a marker for each node on it. Nothing is built
/// or fetched before the map is visible.
class SkinElementMap : public SkinElementSubComponent, public MapRole {
public:
    void InitElement() override;
    bool SetValue(const std::string&, const std::string&) override { return true; }
    /// The state of a visible floor plan. A provider's tiles are never waited for.
    PictureState GetPictureState() const override;

    /// A floor plan; the first one for an id that is none.
    void ShowMap(std::string_view loadId) override;

    // The following functions are for a map of the earth while it is visible.
    void CenterNode() override;
    void MapSetZoom(float zoom) override;
    void MapZoomIn() override;
    void MapZoomOut() override;
    void MapZoomBounds() override;
    /// The filter is also kept for later.
    void MapSetFilter(std::string_view filter) override;

    void Update() override;
    void OnDisable() override { freshlySeen = true; }

private:
    struct Parts {
        MapView& view;
        MapTiles& tiles;
        MapMarkers& markers;
    };
    Parts CreateView(const std::string& name, const Colour& ground);
    void CreateFloorPlan(const Record& map);
    void ShowCurrentMap();
    /// Null, with a line in the log, when there is no such map.
    MapManager* ReadyOnlineMap(std::string_view caller);
    void InitializeMapDisplay();

    std::string mapId, currentFilter;
    bool isFloorplan = false;
    /// The floor plan to show, and those that were shown already.
    std::string floorPlanId;
    std::map<std::string, Ref<Object>> floorPlanImagesDict;
    Ref<MapManager> online;
    bool freshlySeen = true;
};

} // namespace lumora
