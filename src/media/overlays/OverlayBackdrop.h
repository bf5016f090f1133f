#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"
#include "engine/ui/Canvas.h"

namespace lumora {

/// Darkens all that lies behind a medium, and keeps pointers from it.
class OverlayBackdrop : public Component, public PointerClick, public PointerHover {
public:
    /// Behind the rest of a canvas on the screen.
    static OverlayBackdrop& OnScreen(Canvas& canvas);
    /// A room around the object, whose walls are so many metres away.
    static OverlayBackdrop& Around(Object& middle, float distance);

    /// Outlives its medium for as long as it takes to fade; pointers go through at once.
    void Leave();

    void OnPointerClick(PointerEvent& event) override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent&) override {}
    /// Never by the gaze: to look around is no wish to leave.
    Event<> onClick;
};

} // namespace lumora
