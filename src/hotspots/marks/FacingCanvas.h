#pragma once

#include "engine/ui/Canvas.h"

#include <string>

namespace lumora {

/// A canvas at a point of the picture that faces the viewer, and looks equally large wherever it stands. On a flat
/// screen it is drawn like the screen's own interface, whatever the zoom, and is never askew near the edges.
class FacingCanvas : public Component {
public:
    /// At the parent's place, which is the middle of its rectangle.
    static Rectangle& Create(std::string name, Object& parent, int order);

    /// After everything that turns the view.
    static constexpr int updateOrder = 1000;
    void OnEnable() override { Face(); }
    void LateUpdate() override { Face(); }

    /// In a headset it stays upright, unless this is on.
    bool rollsWithHead = false;
    /// Times the usual size.
    float scale = 1;
    /// How far to the right the middle of its contents is: there it faces a headset's viewer, who would otherwise see
    /// what lies beside a mark askew.
    float middle = 0;
    /// At once, after it was moved.
    void Face();
    /// What the viewer sees between tools, in the canvas's units. None in a headset, where heads turn to what opens.
    std::optional<Rect> View() const;
};

} // namespace lumora
