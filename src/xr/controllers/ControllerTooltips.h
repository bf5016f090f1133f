#pragma once

#include "engine/ui/Canvas.h"

namespace lumora {

/// On a controller's model: gives the labels of its buttons the edition's texts, and shows them while the controller is
/// raised to be looked at. A text that is a term of LanguageTools is shown in the user's language. The labels stand in
/// "Tooltips/Canvas", under the names of the edition's switches.
class ControllerTooltips : public Component {
public:
    void Start() override;
    void Update() override;

    /// The labels' opacity, from 0 to 1, for a controller that is held like this object.
    static float Opacity(const Object& held);

    Ref<CanvasGroup> tooltipCanvas;
    /// In degrees: the pitch at which the labels are read, how far from it they are fully visible, and over how many
    /// more degrees they fade.
    static constexpr float showAngle = -60, showRange = 20, fadeRange = 10;
};

} // namespace lumora
