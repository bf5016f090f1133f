#pragma once

#include "ui/canvases/PanelCanvas.h"

namespace lumora {

/// Places the letters below the field or page, and the calculator beside them: over the screen, or in a headset at the
/// field's distance and turned to the viewer. On a screen a panel moves up to make room, and a calculator alone that
/// has none beside it stands below it.
class KeyboardPlace : public Component {
public:
    KeyboardPlace(Rectangle& letters, Rectangle& calculator) : letters(letters), calculator(calculator) {}
    void OnEnable() override;
    void OnDisable() override;

    /// The keys don't cover a field or the anchor, a point in the world. They may cover a page without an anchor.
    void StandAt(Rectangle& newTarget, std::optional<glm::vec3> anchor);

private:
    void Follow();
    void StandInWorld();
    void StandOnScreen();
    /// In the canvas's units. A rectangle behind the viewer counts as below the screen.
    Rect OnScreen(const Rectangle& rectangle) const;
    void MakeRoom();
    bool CanMove() const;
    /// What stands below the panel on a screen.
    const Rectangle& Below() const;
    void Release();
    void Lift(float units);
    glm::vec2 BesideOf(const Rect& box, glm::vec2 lettersAt) const;

    Rectangle &letters, &calculator;
    /// The panel around the target; the target itself when there is none nearby.
    Ref<Rectangle> target, panel;
    bool mayCover = false;
    /// The shift that follows from the anchor: down in the panel's units, and nearer in metres.
    float lower = 0, nearer = 0;
    /// The canvas's size when the panel was last moved for a calculator alone.
    glm::vec2 room{0};
    /// The canvas that must not follow the head meanwhile, and its own limit for that.
    Ref<PanelCanvas> held;
    float ownDeadzone = 0;
    Subscription beforeRender;
};

} // namespace lumora
