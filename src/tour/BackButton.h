#pragma once

#include "engine/scene/Component.h"

namespace lumora {

/// The back control of a headset. The second and the menu button of controllers lead out, step by step. An edition with
/// a single control of its own passes its clicks to OnClick.
class BackButton : public Component {
public:
    void Awake() override;
    void OnDisable() override { clickCount = 0; }

    /// A single click restarts the film or tour; several within a quarter of a second lead to the menu and back.
    void OnClick();
    /// Restarts the film around the viewer if there is one, else the tour. Does nothing in the menu.
    static void RestartVideoOrTour();
    static void ToggleMenuOrQuit();

private:
    void CheckDoubleClick();
    int clickCount = 0;
};

} // namespace lumora
