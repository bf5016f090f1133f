/*
 * Predicts a click's receiver by asking the pointer filter first and then the nearest click
 * listener from the hit object.
 */
#include "xr/pointing/ClickTarget.h"

#include "engine/pointers/Listeners.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/Selectable.h"

namespace lumora {

Object* ClickTarget(int pointer) {
    auto hit = Pointers::Get().Under(pointer);
    return hit ? ClickTarget(pointer, *hit) : nullptr;
}

Object* ClickTarget(int pointer, const PointerHit& hit) {
    Pointers& pointers = Pointers::Get();
    if (pointers.filter && !pointers.filter({.pointer = pointer, .hit = hit})) return nullptr;
    Object* target = NearestListener<PointerClick>(hit.object.Get());
    if (auto* relay = target ? target->Get<ClickRelay>() : nullptr) return relay->Clickable();
    auto* widget = target ? target->Get<Selectable>() : nullptr;
    // A widget that can't interact ends the search with null; listeners further up are not tried.
    return widget && !widget->CanInteract() ? nullptr : target;
}

} // namespace lumora
