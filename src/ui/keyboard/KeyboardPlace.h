#pragma once

#include "ui/canvases/PanelCanvas.h"

namespace lumora {

/// Keeps the letters below what they type into and the calculator beside it: over the screen, or in a headset at its
/// distance and turned to the viewer. On a screen a panel moves up to make room.
class KeyboardPlace : public Component {
public:
    KeyboardPlace(Rectangle& letters, Rectangle& calculator) : letters(letters), calculator(calculator) {}
    void OnEnable() override;
    void OnDisable() override;

    /// The keys keep clear of a field and of the anchor, a point in the world. A page without one they may cover.
    void StandAt(Rectangle& newTarget, std::optional<glm::vec3> anchor);

private:
    void Follow();
    void StandInWorld();
    void StandOnScreen();
    /// In the canvas's units; what lies behind the viewer is below the screen.
    Rect OnScreen(const Rectangle& rectangle) const;
    void MakeRoom();
    void Release();
    void Lift(float units);
    glm::vec2 BesideOf(const Rect& box, glm::vec2 lettersAt) const;

    Rectangle &letters, &calculator;
    /// The panel around the target, or the target itself where none is near.
    Ref<Rectangle> target, panel;
    bool mayCover = false;
    /// What the anchor adds: the panel's units further down, and metres nearer.
    float lower = 0, nearer = 0;
    /// The canvas that is kept from following the head, and its own patience.
    Ref<PanelCanvas> held;
    float ownDeadzone = 0;
    Subscription beforeRender;
};

} // namespace lumora
