#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"
#include "ui/headset/ControllerCanvasHandler.h"

namespace lumora {

/// The player's own panel on the controller: the name of the place, and buttons for the tour's menu, the magnifier and
/// recentring. On the controller it shows only while that is raised, as the labels do: otherwise it would cover things
/// that are pointed at.
class ControllerPanel : public Component, public PointerHover {
public:
    static void Build(ControllerCanvasHandler& handler);
    explicit ControllerPanel(ControllerCanvasHandler& handler) : handler(handler) {}
    void LateUpdate() override;
    void OnPointerEnter(PointerEvent&) override { pointersOn++; }
    void OnPointerExit(PointerEvent&) override { pointersOn--; }

private:
    /// Called when the panel is first seen.
    void BuildContent();
    float Opacity() const;

    ControllerCanvasHandler& handler;
    Ref<CanvasGroup> content;
    Ref<Label> place, advice;
    int pointersOn = 0;
    bool advisesPull = false;
};

} // namespace lumora
