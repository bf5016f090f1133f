#pragma once

#include "engine/ui/Selectable.h"

namespace lumora {

class Button : public Selectable, public PointerClick {
public:
    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit() override;
    Event<> onClick;
};

} // namespace lumora
