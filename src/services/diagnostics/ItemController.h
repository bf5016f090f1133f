#pragma once

#include "scripts/ElementControl.h"
#include "ui/look/Look.h"

namespace lumora {

/// A row of the debug panel: an element that scripts can name, what it is, whether it is seen, and what its script
/// does. A press shows or hides the element.
class ItemController : public Component {
public:
    static ItemController& Create(Rectangle& list, ElementControl& element);
    /// Not every element has an id.
    static std::string NameOfElement(const ElementControl& element);
    void Update() override;
    void ToggleShow();

private:
    Ref<ElementControl> element;
    Ref<Label> visibleCheckmark, script;
};

} // namespace lumora
