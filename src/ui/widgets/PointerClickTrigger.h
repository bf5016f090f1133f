#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

/// Reports clicks on an object that is no button and does not look like one.
class PointerClickTrigger : public Component, public PointerClick, public PointerHover {
public:
    void OnPointerEnter(PointerEvent& event) override {
        if (answersGaze || event.pointer != PointerId::Gaze) return;
        GazeControl::SetGazeObject(GetObject(), {}, nullptr, {});
        GazeControl::OverrideProgress(GetObject(), 0);
    }
    void OnPointerClick(PointerEvent& event) override { onClick(event); }
    Event<const PointerEvent&> onClick;
    /// Off: whoever looks at the object for long only wants to see it.
    bool answersGaze = true;
};

} // namespace lumora
