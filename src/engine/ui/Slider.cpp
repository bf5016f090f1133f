#include "engine/ui/Slider.h"

#include "engine/ui/PointerPlace.h"

namespace lumora {

void Slider::OnPointerDown(PointerEvent& event) {
    Selectable::OnPointerDown(event);
    Follow(event);
}
void Slider::OnPotentialDrag(PointerEvent& event) { event.useDragThreshold = false; }
void Slider::OnDrag(PointerEvent& event) { Follow(event); }

void Slider::Follow(const PointerEvent& event) {
    if (event.button != MouseButton::Left || !CanInteract()) return;
    Rectangle* part = head ? head.Get() : fill.Get();
    Object* track = part ? part->GetObject().Parent() : &GetObject();
    if (auto fraction = FractionIn(*track->Get<Rectangle>(), event))
        SetValue(lowest + fraction->x * (highest - lowest));
}

bool Slider::OnMove(glm::ivec2 direction) {
    constexpr float steps = 20;
    if (direction.x == 0) return false;
    if (CanInteract()) SetValue(value + direction.x * (wholeNumbers ? 1 : (highest - lowest) / steps));
    return true;
}

void Slider::SetValue(float newValue, bool tell) {
    if (!std::isfinite(newValue)) return;
    newValue = std::clamp(wholeNumbers ? std::round(newValue) : newValue, lowest, highest);
    if (newValue == value) return;
    value = newValue;
    Show();
    if (tell) onChanged(value);
}

void Slider::SetLimits(float newLowest, float newHighest) {
    if (!std::isfinite(newLowest) || !std::isfinite(newHighest)) return;
    lowest = newLowest;
    highest = std::max(newLowest, newHighest);
    value = std::clamp(value, lowest, highest);
    Show();
}

void Slider::SetParts(Rectangle* newFill, Rectangle* newHead) {
    fill = newFill;
    head = newHead;
    Show();
}

void Slider::Show() {
    float fraction = highest > lowest ? (value - lowest) / (highest - lowest) : 0;
    if (fill) fill->SetAnchors({0, fill->AnchorMin().y}, {fraction, fill->AnchorMax().y});
    if (head) head->SetAnchors({fraction, head->AnchorMin().y}, {fraction, head->AnchorMax().y});
}

} // namespace lumora
