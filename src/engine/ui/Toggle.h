#pragma once

#include "engine/ui/Selectable.h"

namespace lumora {

/// Something that is on or off: a switch, a box to tick, one of several answers.
class Toggle : public Selectable, public PointerClick {
public:
    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit() override;

    bool IsOn() const { return on; }
    void SetOn(bool value, bool tell = true);
    /// Sets the object that shows while the toggle is on.
    void SetMark(Object* newMark);
    Object* Mark() const { return mark.Get(); }
    Event<bool> onChanged;

private:
    void Flip();
    bool on = false;
    Ref<Object> mark;
};

} // namespace lumora
