#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"
#include "engine/ui/Canvas.h"

namespace lumora {

/// Darkens everything behind a medium, and keeps pointers from it.
class OverlayBackdrop : public Component, public PointerClick, public PointerHover {
public:
    /// A dark ground behind the rest of a canvas on the screen.
    static OverlayBackdrop& OnScreen(Canvas& canvas);
    /// A dark room around the object, with walls this many metres away.
    static OverlayBackdrop& Around(Object& middle, float distance);

    /// Fades out, and then ends itself. Pointers go through it at once.
    void Leave();

    void OnPointerClick(PointerEvent& event) override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent&) override {}
    /// Not raised for the gaze: a user who looks around does not want to leave.
    Event<> onClick;
};

} // namespace lumora
