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

/// Which part of a map its rectangle shows. Places on a map count from 0,0 at its upper left to 1,1; at zoom 0 that
/// square is one tile wide, and each step doubles it. Points are the rectangle's, from its middle, y upwards.
class MapView : public Component {
public:
    static constexpr double tileSize = 256;
    static constexpr float DEFAULT_ZOOM_DURATION = 0.3f, mostZoom = 20.999f;

    /// Fills its parent.
    static MapView& Create(std::string name, Rectangle& parent);
    Rectangle& Place() const { return *Get<Rectangle>(); }

    void SetZoomRange(float least, float most);
    /// The view's middle stays within it.
    void SetLocationRange(const MapArea& range);
    /// For a plan, which ends at `extent`. The least zoom shows all of it, and its edges never come into the view;
    /// where it is smaller than that, `alignment` places it: 0,0 upper left, 1,1 lower right.
    void SetSheet(glm::dvec2 extent, glm::dvec2 alignment);

    glm::dvec2 Centre() const { return centre; }
    float Zoom() const { return zoom; }
    void SetCentre(glm::dvec2 place);
    /// What is at the point stays there. It ends a smooth zoom.
    void SetZoom(float target, glm::vec2 point = {0, 0});
    void SmoothZoomTo(float target, glm::vec2 point = {0, 0});
    /// From where the zoom would come to rest, so that quick steps add up.
    void SmoothZoomBy(float step, glm::vec2 point = {0, 0}) { SmoothZoomTo(SmoothZoomTarget() + step, point); }
    float SmoothZoomTarget() const { return Zooming() ? smoothZoomTo : zoom; }
    bool Zooming() const;
    /// The map goes with a pointer that has moved so far.
    void Drag(glm::vec2 way);
    /// At which an area just fits.
    float ZoomFor(glm::dvec2 size) const;

    glm::vec2 PointOf(glm::dvec2 place) const;
    MapArea Seen() const;
    /// Units of the rectangle for the whole square.
    double Scale() const { return tileSize * std::exp2(double(zoom)); }
    /// Once in a frame in which it shows something else.
    Event<> onUpdated;
    /// Raises it in this frame, or the next.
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
    /// A sheet that is seen whole stays so, whatever becomes of the rectangle.
    bool whole = true;
    glm::vec2 shownSize{0};
    bool changed = true;
};

} // namespace lumora
