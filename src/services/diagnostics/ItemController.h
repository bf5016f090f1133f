#pragma once

#include "scripts/ElementControl.h"
#include "ui/look/Look.h"

namespace lumora {

/// A row of the debug panel: an element that scripts can name, its type, whether it is visible, and the state of its
/// script. A press shows or hides the element.
class ItemController : public Component {
public:
    static ItemController& Create(Rectangle& list, ElementControl& element);
    /// The element's id, or another name when it has none.
    static std::string NameOfElement(const ElementControl& element);
    void Update() override;
    void ToggleShow();

private:
    Ref<ElementControl> element;
    Ref<Label> visibleCheckmark, script;
};

} // namespace lumora
