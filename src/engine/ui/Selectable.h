#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"

#include <vector>

namespace lumora {

enum class WidgetState { Normal, Highlighted, Pressed, Selected, Disabled };

/// The colours of one graphic in the five states of its widget.
struct StateColours {
    Colour normal{1}, highlighted{1}, pressed{1}, selected{1}, disabled{1};
    float multiplier = 1, fade = 0.1f;

    Colour In(WidgetState state) const;
};

/// Something that can be pointed at, pressed and reached with keys.
class Selectable : public Component, public PointerHover, public PointerPress, public KeyListener {
public:
    using State = WidgetState;

    void OnEnable() override;
    void OnDisable() override;
    void Update() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerMove(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnSelect() override;
    void OnDeselect() override;
    bool TakesKeys() const override { return CanInteract(); }

    /// Makes this graphic follow the states with its colours.
    void AddColours(Graphic& graphic, const StateColours& colours);
    const StateColours* ColoursOf(const Graphic& graphic) const;
    /// A chosen widget shows the selected colours while nothing else happens.
    void SetChosen(bool on);
    bool Chosen() const { return chosen; }
    /// As SetChosen, for a switch: whoever uses it sees what it is now, though a pointer rests on it.
    void Switch(bool on);

    void SetInteractable(bool on);
    bool Interactable() const { return interactable; }
    /// Whether the widget, and the groups above it, can be used now.
    bool CanInteract() const;
    State CurrentState() const { return state; }
    Event<State> onState;

    /// The corner radius of the ring that shows where the keys are. The ring stands a little outside the widget.
    float ringRadius = 12;

protected:
    void Refresh(bool atOnce = false);
    /// Makes the widget look pressed for a moment, after a press by key.
    void Flash();
    /// For widgets that are dragged: a press counts until it is let go, wherever the pointer is.
    bool pressStays = false;
    /// Whether the ring shows where the keys are.
    bool ringShows = true;

private:
    struct Part {
        Ref<Graphic> graphic;
        StateColours colours;
    };
    State FindState() const;
    void Show(const Part& part, bool atOnce) const;
    void ShowRing();

    std::vector<Part> parts;
    State state = State::Normal;
    /// The pointers that are on the widget, and those that hold it pressed.
    std::vector<int> hovering, pressing;
    bool interactable = true, chosen = false, keySelected = false, flashing = false;
    /// It is a switch that is on, or was switched off under a pointer that still rests on it: so it isn't highlighted.
    bool switched = false;
    /// The version of the groups that `state` follows.
    uint64_t groups = 0;
    Ref<Object> ring;
};

} // namespace lumora
