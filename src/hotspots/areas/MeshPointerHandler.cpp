#include "hotspots/areas/MeshPointerHandler.h"

#include "engine/base/Clock.h"
#include "engine/pointers/Pointers.h"
#include "foundation/ports/InteractionRule.h"

namespace lumora {

void MeshPointerHandler::OnPointerEnter(PointerEvent& event) {
    if (!IsInteractionAllowed(GetObject())) return;
    last = event;
    isHovered = true;
    onPointerEnter();
}

void MeshPointerHandler::OnPointerExit(PointerEvent& event) {
    last = event;
    isHovered = false;
    onPointerExit();
}

void MeshPointerHandler::OnPointerDown(PointerEvent& event) {
    if (event.button != MouseButton::Left || !IsInteractionAllowed(GetObject())) return;
    last = event;
    isPressed = true;
    onPointerDown();
}

void MeshPointerHandler::OnPointerUp(PointerEvent& event) {
    if (event.button != MouseButton::Left) return;
    last = event;
    isPressed = false;
    onPointerUp();
}

void MeshPointerHandler::OnPointerClick(PointerEvent& event) {
    if (event.button != MouseButton::Left || HasTurnedView(event)) return;
    if (!IsInteractionAllowed(GetObject())) return;
    last = event;
    onPointerClick();
    double now = Time::UnscaledNow();
    bool second = lastClickTime >= 0 && now - lastClickTime < doubleClickThreshold;
    lastClickTime = second ? -1 : now;
    if (second) onPointerDoubleClick();
}

bool HasTurnedView(const PointerEvent& event) {
    bool onScreen = event.pointer >= PointerId::Pen && event.pointer < PointerId::FirstRay;
    return onScreen && glm::distance(event.position, event.pressPosition) > Pointers::Get().dragThreshold;
}

} // namespace lumora
