#include "engine/ui/ScrollBar.h"

#include "engine/ui/PointerPlace.h"

namespace lumora {

void ScrollBar::OnPointerDown(PointerEvent& event) {
    Selectable::OnPointerDown(event);
    float start = place * (1 - part), along = Along(event);
    bool onHead = along >= start && along <= start + part;
    grip = onHead ? along - start : part / 2;
    if (!onHead && event.button == MouseButton::Left) MoveTo(along - grip);
}
void ScrollBar::OnPotentialDrag(PointerEvent& event) { event.useDragThreshold = false; }
void ScrollBar::OnDrag(PointerEvent& event) {
    if (event.button == MouseButton::Left) MoveTo(Along(event) - grip);
}

float ScrollBar::Along(const PointerEvent& event) const {
    auto fraction = FractionIn(*Get<Rectangle>(), event);
    return fraction ? (vertical ? fraction->y : fraction->x) : place * (1 - part) + grip;
}

void ScrollBar::MoveTo(float start) {
    if (part >= 1 || !CanInteract()) return;
    float next = std::clamp(start / (1 - part), 0.0f, 1.0f);
    if (next == place) return;
    Show(next, part);
    onMoved(place);
}

void ScrollBar::SetHead(Rectangle& newHead, bool isVertical) {
    head = newHead;
    vertical = isVertical;
    Show(place, part);
}

void ScrollBar::Show(float newPlace, float newPart) {
    place = newPlace;
    part = newPart;
    if (!head) return;
    float start = place * (1 - part), end = start + part;
    if (vertical)
        head->SetAnchors({0, start}, {1, end});
    else
        head->SetAnchors({start, 0}, {end, 1});
}

} // namespace lumora
