#include "engine/ui/Button.h"

namespace lumora {

void Button::OnPointerClick(PointerEvent& event) {
    if (event.button == MouseButton::Left && CanInteract()) onClick();
}

void Button::OnSubmit() {
    if (!CanInteract()) return;
    Flash();
    onClick();
}

} // namespace lumora
