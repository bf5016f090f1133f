#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"
#include "engine/scene/Object.h"

namespace lumora {

/// Tells what pointers do with a shape that stands in the world: put it beside the collider.
class MeshPointerHandler : public Component, public PointerHover, public PointerPress, public PointerClick {
public:
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;

    /// Each pointer is told by itself: two lasers enter twice and leave twice.
    Event<> onPointerEnter, onPointerExit, onPointerDown, onPointerUp;
    /// The second of two quick clicks is also a double click; a third one begins anew.
    Event<> onPointerClick, onPointerDoubleClick;
    /// Seconds.
    float doubleClickThreshold = 0.3f;

    bool isHovered = false, isPressed = false;
    /// The last one that it has told of: whose it was, and along which ray it came.
    PointerEvent last;

private:
    double lastClickTime = -1;
};

/// Whether the pointer has turned the view since it was pressed: what lay under it has come along, and is not meant.
bool HasTurnedView(const PointerEvent& event);

} // namespace lumora
