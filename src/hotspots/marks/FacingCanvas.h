#pragma once

#include "engine/ui/Canvas.h"

#include <string>

namespace lumora {

/// A canvas at a point of the picture that faces the viewer and looks equally large wherever it is. On a flat screen it
/// is drawn like the screen's own interface, whatever the zoom, and never distorted near the edges.
class FacingCanvas : public Component {
public:
    /// Makes a canvas at the parent's place, which is the middle of its rectangle. It lies among the marks.
    static Rectangle& Create(std::string name, Object& parent);

    /// This component's turn comes after everything that turns the view.
    static constexpr int updateOrder = 1000;
    void OnEnable() override { Face(); }
    void LateUpdate() override { Face(); }

    /// On: in a headset the canvas leans with the head, instead of staying upright.
    bool rollsWithHead = false;
    /// A factor for the usual size.
    float scale = 1;
    /// How far to the right the middle of the contents lies. That point faces a headset's viewer, who would otherwise
    /// see contents beside a mark at an angle.
    float middle = 0;
    /// Turns to the viewer at once, after the canvas was moved.
    void Face();
    /// The part of the view that tools leave free, in the canvas's units. None in a headset, where viewers turn their
    /// heads.
    std::optional<Rect> View() const;
    /// The same, but in a headset the part that its viewer sees without turning the head.
    std::optional<Rect> Sight() const;
};

} // namespace lumora
