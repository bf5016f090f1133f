#include "ui/widgets/HoverRelays.h"

namespace lumora {

void HoverCounter::OnPointerEnter(PointerEvent& event) {
    pointers.push_back(event.pointer);
    if (pointers.size() == 1) OnHover(true);
}

void HoverCounter::OnPointerExit(PointerEvent& event) {
    if (std::erase(pointers, event.pointer) && pointers.empty()) OnHover(false);
}

void AutoHideCanvas::OnHover(bool hovered) {
    timer.Stop();
    if (!hovered) timer = After(delayBeforeAction, [this] { onInactivity(); });
}

void HoverTimeout::Update() {
    if (IsHovered()) hoverEvent();
}

void ScreenResponder::OnHover(bool hovered) {
    if (clickOnFocus) (hovered ? screenOver : screenOut)();
}

} // namespace lumora
