#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"

namespace lumora {

/// Makes a button of a shape that stands in the world: put it beside the collider. Its clicks are repeated on the other
/// devices of a guided session.
class MeshButtonDefault : public Component, public PointerHover, public PointerClick {
public:
    void OnDisable() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;

    /// A click by code, and how another device repeats one: it also counts while a guide holds this device.
    void OnClicked();
    Event<> OnClick;
    bool IsHovered() const { return hoverCount > 0; }

    bool isInteractable = true;
    /// Where looking clicks, the first look does.
    bool clickOnFocus = false;
    /// Looking goes on counting after a click by other means.
    bool keepGazeFocusOnClick = false;
    /// Shows how long it has been looked at, in place of the reticle's ring.
    Ref<Ring> loader;
    /// Seconds after any attempt in which the next does not count.
    float clickMinInterval = 0.2f;

private:
    int hoverCount = 0;
    std::optional<double> lastClick;
};

} // namespace lumora
