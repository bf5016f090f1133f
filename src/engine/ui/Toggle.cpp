#include "engine/ui/Toggle.h"

namespace lumora {

void Toggle::OnPointerClick(PointerEvent& event) {
    if (event.button == MouseButton::Left && !event.second) Flip();
}

void Toggle::OnSubmit() { Flip(); }

void Toggle::Flip() {
    if (CanInteract()) SetOn(!on);
}

void Toggle::SetOn(bool value, bool tell) {
    if (on == value) return;
    on = value;
    SetChosen(on);
    if (mark) mark->SetActive(on);
    if (tell) onChanged(on);
}

void Toggle::SetMark(Object* newMark) {
    mark = newMark;
    if (mark) mark->SetActive(on);
}

} // namespace lumora
