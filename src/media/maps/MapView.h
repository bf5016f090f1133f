#pragma once

#include "engine/ui/Rectangle.h"

#include <optional>

namespace lumora {

/// An upright part of a map.
struct MapArea {
    glm::dvec2 min{0}, max{1};

    glm::dvec2 Centre() const { return (min + max) / 2.0; }
    glm::dvec2 Size() const { return max - min; }
    MapArea With(glm::dvec2 place) const { return {glm::min(min, place), glm::max(max, place)}; }
};

/// The part of a map that its rectangle shows. Places on a map go from 0,0 at its upper left to 1,1; at zoom 0 that
/// square is one tile wide, and each step doubles it. Points are those of the rectangle, from its middle, y upwards.
class MapView : public Component {
public:
    static constexpr double tileSize = 256;
    static constexpr float DEFAULT_ZOOM_DURATION = 0.3f, mostZoom = 20.999f;

    /// Makes a view that fills its parent.
    static MapView& Create(std::string name, Rectangle& parent);
    Rectangle& Place() const { return *Get<Rectangle>(); }

    void SetZoomRange(float least, float most);
    /// Keeps the view's middle within this area.
    void SetLocationRange(const MapArea& range);
    /// For a plan, which ends at `extent`. The smallest zoom shows all of it, and its edges never come into the view.
    /// When the plan is smaller than the view, `alignment` places it: 0,0 upper left, 1,1 lower right.
    void SetSheet(glm::dvec2 extent, glm::dvec2 alignment);

    float Zoom() const { return zoom; }
    void SetCentre(glm::dvec2 place);
    /// Zooms around a point, which stays in its place. Ends a smooth zoom.
    void SetZoom(float target, glm::vec2 point = {0, 0});
    void SmoothZoomTo(float target, glm::vec2 point = {0, 0});
    /// Starts from the end of the running zoom, so that quick steps add up.
    void SmoothZoomBy(float step, glm::vec2 point = {0, 0}) { SmoothZoomTo(SmoothZoomTarget() + step, point); }
    float SmoothZoomTarget() const { return Zooming() ? smoothZoomTo : zoom; }
    bool Zooming() const;
    /// Moves the map with a pointer that has moved so far.
    void Drag(glm::vec2 way);
    /// The zoom at which an area just fits.
    float ZoomFor(glm::dvec2 size) const;

    glm::vec2 PointOf(glm::dvec2 place) const;
    MapArea Seen() const;
    /// The length of the whole square in units of the rectangle.
    double Scale() const { return tileSize * std::exp2(double(zoom)); }
    /// Raised once in a frame in which the view has changed.
    Event<> onUpdated;
    /// Raises onUpdated in this frame or the next.
    void Redraw() { changed = true; }

    void OnEnable() override { Redraw(); }
    void LateUpdate() override;

private:
    struct Sheet {
        glm::dvec2 extent, alignment;
    };
    float Allowed(float target) const;
    void ZoomAround(float target, glm::vec2 point);

    glm::dvec2 centre{0.5};
    float zoom = 1, smoothZoomTo = 1;
    glm::vec2 zoomRange{1, mostZoom};
    MapArea locationRange;
    std::optional<Sheet> sheet;
    /// On: the whole plan is visible, and stays so when the rectangle changes.
    bool whole = true;
    glm::vec2 shownSize{0};
    bool changed = true;
};

} // namespace lumora
