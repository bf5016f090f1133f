#pragma once

#include "images/ImageView.h"
#include "scripts/ElementControl.h"

#include <array>

namespace lumora {

/// An arrow at the left or the right of the view, for as long as the viewer looks away from what a script or a guide
/// wants seen. A tour may bring its own: "assets/arrow-left.png" and "assets/arrow-right.png".
class AttentionArrows : public Component, public Singleton<AttentionArrows> {
public:
    /// With the script commands "attentionon" and "attentionoff".
    static AttentionArrows& Build();
    void Awake() override;
    void Update() override;

    /// The element's sound plays meanwhile. With seconds above 0 they end by themselves.
    void AttentionOn(float showTime, ElementControl& element);
    void AttentionOff();
    /// A guide's direction comes before a script's, and may lie further aside before an arrow shows.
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
