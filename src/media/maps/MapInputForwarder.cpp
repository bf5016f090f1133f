/*
 * Turns pointer events on a map into drags and zooms of the MapView on the same object. A press
 * stores a grip for its pointer, each drag event moves that grip and the map with it, and a
 * release, or leaving without a drag, removes it. While another pointer holds the map too, each of
 * the two contributes its own share of the pinch.
 */
#include "media/maps/MapInputForwarder.h"

#include "engine/base/Clock.h"
#include "engine/ui/PointerPlace.h"
#include "media/maps/MapTiles.h"

namespace lumora {

std::optional<glm::vec2> MapInputForwarder::GetLocalPosition(const PointerEvent& event) const {
    const Rectangle& place = *Get<Rectangle>();
    auto point = event.button == MouseButton::Right ? std::nullopt : PlaceIn(place, event);
    return point && place.Local().Contains(*point) ? point : std::nullopt;
}

/// Another pointer that holds the map. A finger on the screen always presses; for other pointers only a drag shows that
/// they do.
const MapInputForwarder::Grip* MapInputForwarder::OtherGrip(int pointer) const {
    for (auto& [other, grip] : grips)
        if (other != pointer && (grip.dragging || (other >= 0 && other < PointerId::FirstRay))) return &grip;
    return nullptr;
}

bool MapInputForwarder::IsSecondPress(const Press& press) const {
    constexpr double seconds = 0.4;
    constexpr float reach = 20;
    return lastPress && press.time - lastPress->time <= seconds &&
           glm::distance(press.point, lastPress->point) <= reach && !OtherGrip(press.pointer);
}

void MapInputForwarder::OnPotentialDrag(PointerEvent& event) {
    auto point = GetLocalPosition(event);
    if (!point) return;
    grips[event.pointer] = {*point};
    // A press on a marker does not count.
    if (!event.hit.object || !event.hit.object->Get<MapTiles>()) return lastPress.reset();
    Press press{event.pointer, *point, Time::UnscaledNow()};
    if (!IsSecondPress(press)) return void(lastPress = press);
    // Forgetting the first press makes a third quick one start a new pair instead of zooming
    // again.
    lastPress.reset();
    Get<MapView>()->SmoothZoomBy(1, *point);
}

void MapInputForwarder::OnBeginDrag(PointerEvent& event) {
    auto grip = grips.find(event.pointer);
    if (grip == grips.end() || event.button == MouseButton::Right) return;
    grip->second.dragging = true;
    lastPress.reset();
}

void MapInputForwarder::OnDrag(PointerEvent& event) {
    auto grip = grips.find(event.pointer);
    auto point = GetLocalPosition(event);
    if (grip == grips.end() || !point) return;
    // Each event carries only the way since the last one. Outside the view the grip stays as it
    // was, so the map catches up when the pointer comes back.
    glm::vec2 from = std::exchange(grip->second.point, *point);
    MapView& view = *Get<MapView>();
    const Grip* other = OtherGrip(event.pointer);
    if (!other) return view.Drag(*point - from);

    auto apart = [&](glm::vec2 own) { return std::max(glm::distance(own, other->point), 1.0f); };
    // Fingers that go from 100 to 200 apart add log2(2) = 1 to the zoom. Each event knows only its
    // own finger's movement, so half of it is dragged: two fingers that both move by 10 drag the
    // map by 5 + 5.
    view.SetZoom(view.Zoom() + std::log2(apart(*point) / apart(from)), (from + other->point) / 2.0f);
    view.Drag((*point - from) / 2.0f);
}

void MapInputForwarder::OnEndDrag(PointerEvent& event) {
    // The right button never gets a grip, so its release must not end one that the same pointer
    // holds with another button.
    if (event.button != MouseButton::Right) grips.erase(event.pointer);
}

void MapInputForwarder::OnPointerExit(PointerEvent& event) {
    if (auto grip = grips.find(event.pointer); grip != grips.end() && !grip->second.dragging) grips.erase(grip);
}

void MapInputForwarder::OnPointerScroll(PointerEvent& event) {
    auto point = GetLocalPosition(event);
    // Only the direction of the wheel counts: scrolls of 3 and of 0.2 both zoom by 0.5.
    if (point && event.scroll.y != 0) Get<MapView>()->SmoothZoomBy(std::copysign(zoomSpeed, event.scroll.y), *point);
}

} // namespace lumora
