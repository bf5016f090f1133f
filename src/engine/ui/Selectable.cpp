#include "engine/ui/Selectable.h"

#include "engine/scene/Tween.h"
#include "engine/ui/KeyRing.h"

namespace lumora {

namespace {

bool Insert(std::vector<int>& pointers, int pointer) {
    if (std::ranges::find(pointers, pointer) != pointers.end()) return false;
    pointers.push_back(pointer);
    return true;
}

} // namespace

Colour StateColours::In(WidgetState state) const {
    const Colour all[] = {normal, highlighted, pressed, selected, disabled};
    return glm::min(all[int(state)] * multiplier, Colour(1));
}

void Selectable::OnEnable() { Refresh(true); }

void Selectable::OnDisable() {
    hovering.clear();
    pressing.clear();
    keySelected = flashing = false;
    switched = switched && chosen;
    Refresh(true);
}

void Selectable::Update() {
    // A group above may have been switched on or off.
    if (std::exchange(groups, CanvasGroup::Version()) == CanvasGroup::Version()) return;
    if (CanInteract() != (state != State::Disabled)) Refresh();
}

void Selectable::OnPointerEnter(PointerEvent& event) {
    if (Insert(hovering, event.pointer)) Refresh();
}
void Selectable::OnPointerExit(PointerEvent& event) {
    if (!std::erase(hovering, event.pointer)) return;
    if (hovering.empty()) switched = switched && chosen;
    Refresh();
}
void Selectable::OnPointerMove(PointerEvent& event) {
    // An object that was hidden and shown again in the same frame was never left by its pointer.
    if (Insert(hovering, event.pointer)) Refresh();
}
void Selectable::OnPointerDown(PointerEvent& event) {
    if (event.button == MouseButton::Left && Insert(pressing, event.pointer)) Refresh();
}
void Selectable::OnPointerUp(PointerEvent& event) {
    if (event.button == MouseButton::Left && std::erase(pressing, event.pointer)) Refresh();
}

void Selectable::OnSelect() {
    keySelected = true;
    Refresh();
}
void Selectable::OnDeselect() {
    keySelected = false;
    Refresh();
}

void Selectable::Flash() {
    constexpr double seconds = 0.1;
    flashing = true;
    Refresh(true);
    After(seconds, [this] {
        flashing = false;
        Refresh();
    });
}

void Selectable::AddColours(Graphic& graphic, const StateColours& colours) {
    std::erase_if(parts, [&](auto& part) { return !part.graphic || part.graphic == &graphic; });
    Show(parts.emplace_back(Part{&graphic, colours}), true);
}

const StateColours* Selectable::ColoursOf(const Graphic& graphic) const {
    auto part = std::ranges::find_if(parts, [&](auto& one) { return one.graphic == &graphic; });
    return part == parts.end() ? nullptr : &part->colours;
}

void Selectable::SetChosen(bool on) {
    chosen = on;
    Refresh();
}

void Selectable::Switch(bool on) {
    if (on != chosen) switched = on || !hovering.empty();
    SetChosen(on);
}

void Selectable::SetInteractable(bool on) {
    interactable = on;
    Refresh();
}

bool Selectable::CanInteract() const { return interactable && CanvasGroup::On(GetObject()).interactable; }

Selectable::State Selectable::FindState() const {
    if (!CanInteract()) return State::Disabled;
    if (flashing || (!pressing.empty() && (pressStays || !hovering.empty()))) return State::Pressed;
    if (!hovering.empty() && !switched) return State::Highlighted;
    return chosen ? State::Selected : State::Normal;
}

void Selectable::Refresh(bool atOnce) {
    ShowRing();
    State next = FindState();
    if (next == state && !atOnce) return;
    bool changed = std::exchange(state, next) != next;
    for (const Part& part : parts) Show(part, atOnce);
    if (changed) onState(state);
}

void Selectable::Show(const Part& part, bool atOnce) const {
    if (!part.graphic) return;
    const StateColours& colours = part.colours;
    Graphic& graphic = *part.graphic;
    TweenOptions options{.seconds = atOnce ? 0 : colours.fade, .ease = Ease::Linear};
    Tween::Vector(graphic, "state", graphic.Tint(), colours.In(state), options,
                  [&graphic](glm::vec4 value) { graphic.SetTint(value); });
}

void Selectable::ShowRing() {
    bool shows = ringShows && keySelected && CanInteract();
    if (!ring && shows) ring = KeyRing::AddTo(GetObject(), ringRadius);
    if (ring) ring->SetActive(shows);
}

} // namespace lumora
