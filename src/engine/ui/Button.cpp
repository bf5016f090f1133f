/*
 * A left click or a submit calls onClick, then onToggle; only a click can be dropped as the second
 * of a double click.
 */
#include "engine/ui/Button.h"

namespace lumora {

bool Button::Counts(const PointerEvent& event) const {
    return event.button == MouseButton::Left && CanInteract() && !(event.second && onToggle.HasListeners());
}

void Button::OnPointerClick(PointerEvent& event) {
    if (!Counts(event)) return;
    onClick();
    onToggle();
}

void Button::OnSubmit() {
    if (!CanInteract()) return;
    Flash();
    onClick();
    onToggle();
}

} // namespace lumora
