#pragma once

#include "media/maps/MapView.h"

namespace lumora {

class SkinElement;

/// The markers on one view. Each is built when it first comes into sight, a few in a frame.
class MapMarkers : public Component {
public:
    static MapMarkers& Create(MapView& view, SkinElement& map);
    void Add(std::string nodeId, glm::dvec2 place);

    /// Tags between commas, in any letter case: only nodes with one of them keep their markers. Empty: all do.
    void SetFilter(std::string_view filter);
    /// The part of the map with all markers that match the filter.
    std::optional<MapArea> Bounds() const;
    std::optional<glm::dvec2> PlaceOf(std::string_view nodeId) const;

private:
    struct Marker {
        std::string nodeId;
        glm::dvec2 place;
        bool visible = true;
        Ref<Rectangle> holder;
    };
    void UpdateMarkerPositions();
    void Build(Marker& marker);

    Ref<MapView> view;
    Ref<SkinElement> map;
    std::vector<Marker> markers;
};

} // namespace lumora
