#pragma once

#include "engine/scene/Component.h"

namespace lumora {

/// The back control of a headset. The controllers' second and menu buttons lead out, step by step; an edition with a
/// single control of its own gives its clicks to OnClick.
class BackButton : public Component {
public:
    void Awake() override;
    void OnDisable() override { clickCount = 0; }

    /// One click starts again; more of them within a quarter of a second lead to the menu and back.
    void OnClick();
    /// The film that stands all around the viewer, else the tour. Nothing in the menu.
    static void RestartVideoOrTour();
    static void ToggleMenuOrQuit();

private:
    void CheckDoubleClick();
    int clickCount = 0;
};

} // namespace lumora
