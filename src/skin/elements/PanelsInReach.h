#pragma once

#include "engine/scene/Object.h"

namespace lumora {

class SkinElement;

/// Sits beside a skin's canvas. A panel whose close button lies outside the window, or below the player's tools, comes
/// nearer and becomes small enough: its author may have had a larger window, or one of another shape. One that opens
/// during a question lies before that.
class PanelsInReach : public Component {
public:
    /// Does nothing for a canvas without close buttons.
    static void AddTo(Object& canvas);
    void LateUpdate() override;

private:
    struct Panel {
        Ref<SkinElement> element, close;
        /// What its place depends on, when it was last looked at.
        std::vector<float> seen;
        bool shown = false, beforeQuestion = false;
    };
    static std::vector<float> Situation(const Panel& panel);
    static void Fit(Panel& panel);
    std::vector<Panel> panels;
};

} // namespace lumora
