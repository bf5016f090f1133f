#pragma once

#include "engine/ui/Selectable.h"

namespace lumora {

class Button : public Selectable, public PointerClick {
public:
    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit() override;
    Event<> onClick;
    /// For what the next click would undo, such as "mute" or a menu's button. With a listener here, the second click of
    /// a double click does not count.
    Event<> onToggle;

protected:
    bool Counts(const PointerEvent& event) const;
};

} // namespace lumora
