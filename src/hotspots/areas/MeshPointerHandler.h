#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"
#include "engine/scene/Object.h"

namespace lumora {

/// Reports what pointers do with a shape in the world. It must stand beside the shape's collider.
class MeshPointerHandler : public Component, public PointerHover, public PointerPress, public PointerClick {
public:
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;

    /// Raised for each pointer: with two lasers there are two enters and two leaves.
    Event<> onPointerEnter, onPointerExit, onPointerDown, onPointerUp;
    /// The second of two quick clicks is also a double click; a third one counts as a first again.
    Event<> onPointerClick, onPointerDoubleClick;
    /// In seconds.
    float doubleClickThreshold = 0.3f;

    bool isHovered = false, isPressed = false;
    /// The pointer event that was reported last.
    PointerEvent last;

private:
    double lastClickTime = -1;
};

/// Whether the pointer has turned the view since it was pressed: then the object under it has only moved along, and is
/// not clicked.
bool HasTurnedView(const PointerEvent& event);

} // namespace lumora
