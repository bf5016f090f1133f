#pragma once

#include "engine/ui/Selectable.h"

namespace lumora {

/// A value between two limits, set by pressing, dragging, or with the arrow keys.
class Slider : public Selectable, public PointerDrag {
public:
    Slider() { pressStays = true; }
    void OnPointerDown(PointerEvent& event) override;
    void OnPotentialDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    bool OnMove(glm::ivec2 direction) override;

    float Value() const { return value; }
    /// Keeps the value within its limits; a value that is no number is refused.
    void SetValue(float newValue, bool tell = true);
    void SetLimits(float newLowest, float newHighest);
    float Lowest() const { return lowest; }
    float Highest() const { return highest; }
    bool wholeNumbers = false;

    /// `newFill` grows from the left with the value, and `newHead` stands at its end. Both move within their parent.
    void SetParts(Rectangle* newFill, Rectangle* newHead);
    Event<float> onChanged;

private:
    void Follow(const PointerEvent& event);
    void Show();
    float value = 0, lowest = 0, highest = 1;
    Ref<Rectangle> fill, head;
};

} // namespace lumora
