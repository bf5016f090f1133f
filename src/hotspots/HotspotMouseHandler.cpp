#include "hotspots/HotspotMouseHandler.h"

#include "foundation/ports/InteractionRule.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/areas/MeshPointerHandler.h"
#include "ui/dialogs/HotspotMenu.h"

namespace lumora {

HotspotVR& HotspotMouseHandler::Hotspot() const { return *GetObject().GetAbove<HotspotVR>(true); }

void HotspotMouseHandler::OnDisable() {
    // A hotspot that is being destroyed with its node need not be told.
    if (!std::exchange(pointers, {}).empty() && !IsDestroyed()) Hotspot().MyPointerLeave();
    Selectable::OnDisable();
}

void HotspotMouseHandler::OnPointerEnter(PointerEvent& event) {
    if (!IsInteractionAllowed(GetObject())) return;
    Selectable::OnPointerEnter(event);
    Enter(event.pointer);
}

void HotspotMouseHandler::OnPointerExit(PointerEvent& event) {
    Selectable::OnPointerExit(event);
    Leave(event.pointer);
}

void HotspotMouseHandler::OnPointerClick(PointerEvent& event) {
    if (event.button == MouseButton::Left && !event.second && !HasTurnedView(event)) OnClicked();
}

void HotspotMouseHandler::OnSelect() {
    Selectable::OnSelect();
    Enter(PointerId::Keys);
}

void HotspotMouseHandler::OnDeselect() {
    Selectable::OnDeselect();
    Leave(PointerId::Keys);
}

void HotspotMouseHandler::OnSubmit() {
    Flash();
    OnClicked();
}

void HotspotMouseHandler::OnClicked() {
    if (!IsInteractionAllowed(GetObject())) return;
    HotspotMenu::GiveWay();
    Hotspot().MyClick();
}

void HotspotMouseHandler::Enter(int pointer) {
    if (std::ranges::find(pointers, pointer) != pointers.end()) return;
    pointers.push_back(pointer);
    if (pointers.size() == 1) Hotspot().MyPointerEnter();
}

void HotspotMouseHandler::Leave(int pointer) {
    if (std::erase(pointers, pointer) && pointers.empty() && !IsDestroyed()) Hotspot().MyPointerLeave();
}

} // namespace lumora
