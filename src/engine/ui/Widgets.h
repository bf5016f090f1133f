#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"

#include <functional>
#include <string>
#include <vector>

namespace lumora {

/// The colours of one graphic in the five states of its widget.
struct StateColours {
    Colour normal{1}, highlighted{1}, pressed{1}, selected{1}, disabled{1};
    float multiplier = 1, fade = 0.1f;
};

/// Something that can be pointed at, pressed and reached with keys.
class Selectable : public Component, public PointerHover, public PointerPress, public KeyListener {
public:
    enum class State { Normal, Highlighted, Pressed, Selected, Disabled };

    void OnEnable() override;
    void OnDisable() override;
    void Update() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnSelect() override;
    void OnDeselect() override;

    /// This graphic follows the states.
    void AddColours(Graphic& graphic, const StateColours& colours);
    const StateColours* ColoursOf(const Graphic& graphic) const;
    /// Chosen, on: shows the selected colours while nothing else happens.
    void SetChosen(bool on);
    bool Chosen() const { return chosen; }

    void SetInteractable(bool on);
    bool Interactable() const { return interactable; }
    /// Also asks the groups above.
    bool CanInteract() const;
    State CurrentState() const { return state; }
    Event<State> onState;

protected:
    void Refresh(bool atOnce = false);

private:
    struct Part {
        Ref<Graphic> graphic;
        StateColours colours;
    };
    std::vector<Part> parts;
    State state = State::Normal;
    int hovers = 0, presses = 0;
    bool interactable = true, chosen = false, keySelected = false;
};

class Button : public Selectable, public PointerClick {
public:
    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit() override;
    Event<> onClick;
};

class ToggleGroup;

class Toggle : public Selectable, public PointerClick {
public:
    void OnDisable() override;
    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit() override;
    bool IsOn() const { return on; }
    void SetOn(bool value, bool tell = true);
    /// At most one of a group is on.
    void SetGroup(ToggleGroup* newGroup);
    Event<bool> onChanged;

private:
    bool on = false;
    Ref<ToggleGroup> group;
};

class ToggleGroup : public Component {
public:
    bool allowNone = false;
    Toggle* Current() const;

private:
    friend class Toggle;
    std::vector<Ref<Toggle>> members;
};

class Slider : public Selectable, public PointerDrag {
public:
    void OnPointerDown(PointerEvent& event) override;
    void OnPotentialDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void Update() override;
    float Value() const { return value; }
    /// Kept within its limits; what is no number is refused.
    void SetValue(float newValue, bool tell = true);
    float lowest = 0, highest = 1;
    bool wholeNumbers = false;
    /// Grows from the left with the value, and the head that stands at its end.
    Ref<Rectangle> fill, head;
    Event<float> onChanged;

private:
    void Follow(PointerEvent& event);
    void Show();
    float value = 0;
};

/// One line or many of typed text.
class InputField : public Selectable, public PointerClick, public PointerDrag {
public:
    enum class Content { Text, Integer, Decimal, Password, Email };

    void Start() override;
    void Update() override;
    void OnDisable() override;
    void OnPointerClick(PointerEvent& event) override;
    void OnPotentialDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnSelect() override;
    void OnDeselect() override;

    const std::string& Text() const { return text; }
    void SetText(std::string_view newText, bool tell = true);
    /// Puts text at the caret, in place of what is selected: for an on-screen keyboard and for pasting.
    void Insert(std::string_view typed);
    void DeleteBackward();
    size_t Caret() const { return caret; }
    size_t Anchor() const { return anchor; }
    void SetSelection(size_t newAnchor, size_t newCaret);

    Content content = Content::Text;
    bool multiLine = false;
    int maxLength = 0;
    /// The text's label, what shows while it is empty, and the caret.
    Ref<Label> label, placeholder;
    Ref<Graphic> caretGraphic;
    Event<const std::string&> onChanged, onEndEdit, onSubmit;

private:
    void Show();
    std::string text;
    size_t caret = 0, anchor = 0;
};

/// Shows a part of a larger content and moves it by drag, wheel and bars.
class ScrollView : public Component, public PointerDrag, public PointerScroll {
public:
    void Start() override;
    void Update() override;
    void OnBeginDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnEndDrag(PointerEvent& event) override;
    void OnPointerScroll(PointerEvent& event) override;

    /// 0 to 1 in both directions; 1 is the top.
    glm::vec2 Normalised() const;
    void SetNormalised(glm::vec2 value, bool tell = true);
    bool horizontal = false, vertical = true;
    /// Lies in the view's own rectangle, which clips it.
    Ref<Rectangle> content;
    Ref<Rectangle> verticalBar;
    Event<glm::vec2> onScrolled;

private:
    glm::vec2 speed{0}, dragStart{0}, contentStart{0};
    bool dragging = false;
};

} // namespace lumora
