#pragma once

#include "foundation/values/Record.h"
#include "media/maps/MapProvider.h"
#include "skin/maps/MapMarkers.h"

namespace lumora {

/// Makes the view beside it a map of the earth, with a marker for each node that has a position.
class MapManager : public Component {
public:
    /// Takes the settings from the element and from the tour's map with its id.
    void InitializeMap(SkinElement& mapElement, MapTiles& ownTiles, MapMarkers& ownMarkers);
    /// Shows the first view, whenever the map becomes visible.
    void ShowFirstView();

    /// Shows the part of the map with all markers that match the filter.
    void MapZoomBounds();
    void CenterOnNode(std::string_view nodeId);
    void MapSetFilter(std::string_view filter) { markers->SetFilter(filter); }
    MapView& View() const { return *Get<MapView>(); }

    void OnEnable() override;

private:
    MapProvider ChooseProvider(const SkinElement& mapElement, const Record* map) const;
    void SetLimits(const Record& map);
    Routine AskProvider();

    Ref<MapTiles> tiles;
    Ref<MapMarkers> markers;
    /// Kept until the tiles have taken it over.
    std::optional<MapProvider> provider;
    std::optional<MapArea> limits;
    /// Below 0: the zoom that shows all markers.
    float mapInitZoom = 0;
};

} // namespace lumora
