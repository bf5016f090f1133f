#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"

namespace lumora {

/// Reports clicks on an object that is no button and does not look like one.
class PointerClickTrigger : public Component, public PointerClick {
public:
    void OnPointerClick(PointerEvent& event) override { onClick(event); }
    Event<const PointerEvent&> onClick;
};

} // namespace lumora
