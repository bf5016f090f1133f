/*
 * Keeps the centre and zoom of the part of a map that a rectangle shows, both within their limits.
 * Every change of the zoom passes through ZoomAround and ends, like every move, in SetCentre,
 * which marks the view as changed. LateUpdate then raises onUpdated once, however many changes
 * came before it.
 */
#include "media/maps/MapView.h"

#include "engine/scene/Tween.h"

namespace lumora {

static glm::dvec2 Downwards(glm::dvec2 way) { return {way.x, -way.y}; }

MapView& MapView::Create(std::string name, Rectangle& parent) {
    return Rectangle::Create(std::move(name), parent).Fill().GetObject().Add<MapView>();
}

void MapView::SetZoomRange(float least, float most) {
    zoomRange = {least, std::clamp(most, least, mostZoom)};
    SetZoom(zoom);
}

void MapView::SetLocationRange(const MapArea& range) {
    locationRange = range;
    SetCentre(centre);
}

void MapView::SetSheet(glm::dvec2 extent, glm::dvec2 alignment) {
    sheet = {extent, alignment};
    SetZoom(ZoomFor(extent));
}

void MapView::SetCentre(glm::dvec2 place) {
    MapArea range = locationRange;
    if (sheet) {
        glm::dvec2 seen = Seen().Size(), spare = glm::max(seen - sheet->extent, 0.0);
        // If the view sees 1 and the sheet is 0.6 wide, 0.4 is spare: alignment 0 puts the centre
        // at 0.5, alignment 1 at 0.1, where both right edges meet at 0.6. Both limits are then
        // equal, so a drag can't move the plan.
        range.min = seen / 2.0 - spare * sheet->alignment;
        range.max = range.min + glm::max(sheet->extent - seen, 0.0);
    }
    centre = glm::clamp(place, range.min, range.max);
    changed = true;
}

float MapView::Allowed(float target) const {
    if (!sheet) return std::clamp(target, zoomRange.x, zoomRange.y);
    float least = ZoomFor(sheet->extent);
    // A plan can be zoomed in by at least one step, even when fitting it already takes more than
    // the usual range.
    return std::clamp(target, least, std::max(zoomRange.y, least + 1));
}

void MapView::ZoomAround(float target, glm::vec2 point) {
    if (std::isnan(target)) return;
    // The place under the point has to be found before the zoom changes, because Scale depends on
    // it. The centre is then moved until that place lies under the point again.
    glm::dvec2 held = centre + Downwards(point) / Scale();
    zoom = Allowed(target);
    whole = sheet && zoom < ZoomFor(sheet->extent) + 0.001f;
    SetCentre(held - Downwards(point) / Scale());
}

void MapView::SetZoom(float target, glm::vec2 point) {
    Tween::Stop(*this, "zoom");
    ZoomAround(target, point);
}

void MapView::SmoothZoomTo(float target, glm::vec2 point) {
    if (std::isnan(target)) return;
    // The limited target is stored, so repeated steps at the end of the range do not pile up.
    smoothZoomTo = Allowed(target);
    Tween::Float(*this, "zoom", zoom, smoothZoomTo, {.seconds = DEFAULT_ZOOM_DURATION, .done = [this] { Redraw(); }},
                 [this, point](float now) { ZoomAround(now, point); });
}

bool MapView::Zooming() const { return Tween::Running(*this, "zoom"); }

void MapView::Drag(glm::vec2 way) { SetCentre(centre - Downwards(way) / Scale()); }

float MapView::ZoomFor(glm::dvec2 size) const {
    glm::dvec2 scale = glm::max(glm::dvec2(Place().Size()), 1.0) / glm::max(size, 1e-12);
    return float(std::log2(std::min(scale.x, scale.y) / tileSize));
}

glm::vec2 MapView::PointOf(glm::dvec2 place) const { return Downwards(place - centre) * Scale(); }

MapArea MapView::Seen() const {
    glm::dvec2 half = glm::max(glm::dvec2(Place().Size()), 0.0) / (2 * Scale());
    return {centre - half, centre + half};
}

void MapView::LateUpdate() {
    // ZoomAround, unlike SetZoom, lets a smooth zoom go on through a resize.
    if (std::exchange(shownSize, Place().Size()) != Place().Size())
        ZoomAround(sheet && whole ? ZoomFor(sheet->extent) : zoom, {0, 0});
    if (std::exchange(changed, false)) onUpdated();
}

} // namespace lumora
