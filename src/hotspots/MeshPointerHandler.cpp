#include "hotspots/MeshPointerHandler.h"

#include "engine/base/Clock.h"
#include "engine/pointers/Pointers.h"
#include "foundation/InteractionRule.h"

namespace lumora {

void MeshPointerHandler::OnPointerEnter(PointerEvent& event) {
    if (!IsInteractionAllowed(GetObject())) return;
    triggeringController = event.source;
    isHovered = true;
    onPointerEnter();
}

void MeshPointerHandler::OnPointerExit(PointerEvent& event) {
    triggeringController = event.source;
    isHovered = false;
    onPointerExit();
}

void MeshPointerHandler::OnPointerDown(PointerEvent& event) {
    if (event.button != MouseButton::Left || !IsInteractionAllowed(GetObject())) return;
    triggeringController = event.source;
    isPressed = true;
    onPointerDown();
}

void MeshPointerHandler::OnPointerUp(PointerEvent& event) {
    if (event.button != MouseButton::Left) return;
    triggeringController = event.source;
    isPressed = false;
    onPointerUp();
}

void MeshPointerHandler::OnPointerClick(PointerEvent& event) {
    if (event.button != MouseButton::Left || HasTurnedView(event)) return;
    if (!IsInteractionAllowed(GetObject())) return;
    triggeringController = event.source;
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
