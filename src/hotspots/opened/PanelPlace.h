#pragma once

#include "engine/base/Maths.h"
#include "hotspots/HotspotVR.h"

#include <array>
#include <optional>

namespace lumora {

class FacingCanvas;

/// Finds the place of a panel at its mark: on the side that the author wants if the viewer sees the whole panel there
/// and it leaves the mark free, else on the first side where that is so. A panel that stands free comes into the
/// middle. All measures are in units of the mark's canvas, and the middle of the mark is at 0,0.
class PanelPlace {
public:
    /// The canvas must face the viewer already.
    PanelPlace(const HotspotVR& hotspot, const FacingCanvas& canvas, bool standsFree);

    /// The largest sizes of panels that leave the mark free: beside it, and above or below it.
    std::array<glm::vec2, 2> Rooms() const;
    /// How high a panel of this width may be.
    float MostHeight(float width) const;

    struct Corner {
        /// Which corner of the panel is nearest to the mark, from 0,0 at the lower left to 1,1 at the upper right.
        glm::vec2 pivot{0.5f};
        glm::vec2 place{0};
        bool atMark = false;
    };
    Corner Find(glm::vec2 size) const;

private:
    Corner On(ImageAlignment side, glm::vec2 size) const;
    bool IsAway(const Rect& panel) const;
    glm::vec2 WayIntoView(const Rect& panel) const;
    glm::vec2 ShiftToEyes(const Rect& panel, bool beside) const;

    bool free;
    ImageAlignment wished;
    /// How far from the middle of the mark a panel begins.
    glm::vec2 fromMark;
    /// None when the mark is behind the viewer.
    std::optional<Rect> view;
    /// The part of the screen's upper right corner that the menu's button takes.
    float menuCorner;
    /// The height of a headset viewer's eyes.
    float eyes = 0;
};

} // namespace lumora
