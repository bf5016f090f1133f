#pragma once

#include "foundation/values/Record.h"
#include "media/maps/MapProvider.h"
#include "skin/maps/MapMarkers.h"

namespace lumora {

/// Makes the view beside it a map of the earth, with a marker for each node that tells its place.
class MapManager : public Component {
public:
    /// As the element and the tour's map of its id say.
    void InitializeMap(SkinElement& mapElement, MapTiles& ownTiles, MapMarkers& ownMarkers);
    /// What it shows whenever it comes into sight.
    void ShowFirstView();

    /// Brings all markers into the view that the filter leaves.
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
    /// Until the tiles have it.
    std::optional<MapProvider> provider;
    std::optional<MapArea> limits;
    /// Below 0: as the markers need it.
    float mapInitZoom = 0;
};

} // namespace lumora
