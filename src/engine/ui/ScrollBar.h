#pragma once

#include "engine/ui/Selectable.h"

namespace lumora {

/// A head in a track that shows which part of something is seen, and moves it.
class ScrollBar : public Selectable, public PointerDrag, public PointerClick, public ClickRelay {
public:
    ScrollBar() { pressStays = true; }
    void OnPointerDown(PointerEvent& event) override;
    void OnPotentialDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    /// A click ends here: what lies around the bar might close on it.
    void OnPointerClick(PointerEvent&) override {}
    Object* Clickable() const override { return nullptr; }
    bool TakesKeys() const override { return false; }

    /// The head lies in this object's rectangle.
    void SetHead(Rectangle& newHead, bool isVertical = true);
    Rectangle* Head() const { return head.Get(); }
    bool Vertical() const { return vertical; }

    /// `place` is 0 at the left or at the bottom, `part` the length of the head; both from 0 to 1.
    void Show(float place, float part);
    float Place() const { return place; }
    /// The user has moved the head to this place.
    Event<float> onMoved;

private:
    float Along(const PointerEvent& event) const;
    void MoveTo(float start);
    Ref<Rectangle> head;
    bool vertical = true;
    float place = 1, part = 1;
    /// The distance from the head's start to the point where it was grabbed.
    float grip = 0;
};

} // namespace lumora
