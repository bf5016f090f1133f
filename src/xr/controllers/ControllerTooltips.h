#pragma once

#include "engine/ui/Canvas.h"

namespace lumora {

/// On a controller's model: gives the labels of its buttons the edition's texts, and shows them while the controller is
/// raised to be looked at. They stand in "Tooltips/Canvas", by the names of the edition's switches.
class ControllerTooltips : public Component {
public:
    void Start() override;
    void Update() override;

    /// From 0 to 1, for something that is held so.
    static float Opacity(const Object& held);

    Ref<CanvasGroup> tooltipCanvas;
    /// Degrees: the pitch at which they are read, how far from it they show fully, and over how many more they fade.
    static constexpr float showAngle = -60, showRange = 20, fadeRange = 10;
};

} // namespace lumora
