/*
 * Keeps the places of the nodes on a map and moves their markers along with the view. Each update
 * of the view runs UpdateMarkerPositions, which builds a marker when it first comes into sight and
 * from then on only shows, hides and moves it. The filter just sets flags and asks for a redraw.
 * Bounds heeds these flags, PlaceOf does not.
 */
#include "skin/maps/MapMarkers.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "skin/elements/SkinElement.h"
#include "skin/maps/SkinElementMarker.h"
#include "skin/reading/SkinCreator.h"
#include "state/tour/TourState.h"

namespace lumora {

/// The tour's file has "|" between tags, a filter ",".
static std::vector<std::string> TagsToCompare(std::string_view text) {
    // Makes both notations comparable: "Park| Old Town" and "old town,park" give the same two
    // tags.
    auto tags = Split(Replace(Lower(text), "|", ","), ",");
    for (auto& tag : tags) tag = std::string(Trim(tag));
    std::erase(tags, "");
    return tags;
}

MapMarkers& MapMarkers::Create(MapView& view, SkinElement& map) {
    auto& markers = Rectangle::Create("MarkerHolder", view.Place()).Fill().GetObject().Add<MapMarkers>();
    markers.view = view;
    markers.map = map;
    view.onUpdated.Add(markers, [&markers] { markers.UpdateMarkerPositions(); });
    return markers;
}

void MapMarkers::Add(std::string nodeId, glm::dvec2 place) { markers.push_back({std::move(nodeId), place}); }

void MapMarkers::SetFilter(std::string_view filter) {
    auto wanted = TagsToCompare(filter);
    for (Marker& marker : markers) {
        auto own = TagsToCompare(TourState::NodeValues(marker.nodeId)["userdata_tags"]);
        // One common tag is enough. Only a wholly empty filter shows all markers: a lone ","
        // yields no tags and hides them.
        marker.visible = filter.empty() || std::ranges::find_first_of(own, wanted) != own.end();
    }
    view->Redraw();
}

// Grows from the first visible marker, and gives nothing if none is visible.
std::optional<MapArea> MapMarkers::Bounds() const {
    std::optional<MapArea> bounds;
    for (const Marker& marker : markers)
        if (marker.visible) bounds = bounds ? bounds->With(marker.place) : MapArea{marker.place, marker.place};
    return bounds;
}

std::optional<glm::dvec2> MapMarkers::PlaceOf(std::string_view nodeId) const {
    auto found = std::ranges::find(markers, nodeId, &Marker::nodeId);
    return found == markers.end() ? std::nullopt : std::optional(found->place);
}

void MapMarkers::UpdateMarkerPositions() {
    constexpr double buildingTime = 0.004;
    double deadline = Time::Real() + buildingTime;
    bool built = false;
    // Markers are not cut at the map's edge, so that their titles can be read there. They are hidden when their place
    // leaves the map.
    glm::vec2 reach = view->Place().Size() / 2.0f + 0.5f;
    for (Marker& marker : markers) {
        glm::vec2 point = view->PointOf(marker.place);
        // Points are measured from the middle of the view, hence the absolute value against half
        // its size.
        bool shown = marker.visible && glm::all(glm::lessThanEqual(glm::abs(point), reach));
        if (shown && !marker.holder) {
            // The first marker of a pass is built whatever the time, so each pass makes progress.
            // Once the 4 milliseconds are over, the others wait for the redraw requested here.
            if (std::exchange(built, true) && Time::Real() > deadline)
                view->Redraw();
            else
                Build(marker);
        }
        // Skips markers that have not been in sight yet or were put off just now.
        if (!marker.holder) continue;
        marker.holder->GetObject().SetActive(shown);
        if (shown) marker.holder->SetPosition(point);
    }
}

// Without the map element the holder stays empty, which UpdateMarkerPositions tests before using
// it.
void MapMarkers::Build(Marker& marker) {
    if (!map) return;
    marker.holder = Rectangle::Create(SkinCreator::ObjectName("*Marker-" + marker.nodeId, GetObject()), GetObject());
    // The marker must lie below the current node's, whichever was built first.
    marker.holder->GetObject().SetSiblingIndex(0);
    SkinElementMarker::Create(*marker.holder, *map, marker.nodeId, map->elementDict.GetDictString("mapmarkercloneid"));
}

} // namespace lumora
