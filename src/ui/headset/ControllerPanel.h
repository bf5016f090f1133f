#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"
#include "ui/headset/ControllerCanvasHandler.h"

namespace lumora {

/// The player's own panel on the controller: where one is, and the ways to the tour's menu, the magnifier and a new
/// front. On the controller it shows only while that is raised, as its labels do: it would hide what is pointed at.
class ControllerPanel : public Component, public PointerHover {
public:
    static void Build(ControllerCanvasHandler& handler);
    explicit ControllerPanel(ControllerCanvasHandler& handler) : handler(handler) {}
    void LateUpdate() override;
    void OnPointerEnter(PointerEvent&) override { pointersOn++; }
    void OnPointerExit(PointerEvent&) override { pointersOn--; }

private:
    /// When it is first seen.
    void BuildContent();
    float Opacity() const;

    ControllerCanvasHandler& handler;
    Ref<CanvasGroup> content;
    Ref<Label> place, advice;
    int pointersOn = 0;
    bool advisesPull = false;
};

} // namespace lumora
