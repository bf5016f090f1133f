#pragma once

#include "images/ImageView.h"
#include "scripts/ElementControl.h"

#include <array>

namespace lumora {

/// Shows an arrow at the left or right of the view while the viewer looks away from the target of a script or a guide.
/// A tour may have its own pictures: "assets/arrow-left.png" and "assets/arrow-right.png".
class AttentionArrows : public Component, public Singleton<AttentionArrows> {
public:
    /// Also adds the script commands "attentionon" and "attentionoff".
    static AttentionArrows& Build();
    void Awake() override;
    void Update() override;

    /// Plays the element's sound meanwhile. With `showTime` above 0, the arrows end by themselves after this many
    /// seconds.
    void AttentionOn(float showTime, ElementControl& element);
    void AttentionOff();
    /// A guide's direction has priority over a script's. An arrow shows while it is out of sight to a side.
    void SetFocus(std::optional<glm::vec3> direction);

private:
    struct Arrow {
        Ref<CanvasGroup> group;
        Ref<Object> sign;
        Ref<ImageView> own;
    };
    void BuildArrows();
    static void PlaceArrow(Rectangle& arrow, bool right);

    std::array<Arrow, 2> arrows;
    Ref<ElementControl> targetElement;
    std::optional<glm::vec3> target, focus;
    RoutineHandle attentionOff;
};

} // namespace lumora
