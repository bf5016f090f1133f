/*
 * Asks once a frame whether the mouse has a click target, and tells the display only when the
 * answer changes.
 */
#include "xr/pointing/MouseCursorVisibility.h"

#include "engine/graphics/Display.h"
#include "engine/pointers/Pointer.h"
#include "xr/pointing/ClickTarget.h"

namespace lumora {

void MouseCursorVisibility::LateUpdate() { Show(ClickTarget(PointerId::Mouse) != nullptr); }

void MouseCursorVisibility::Show(bool pointing) {
    if (std::exchange(hand, pointing) != pointing) Display::SetCursor(true, pointing);
}

} // namespace lumora
