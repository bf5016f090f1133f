#pragma once

#include "engine/ui/PointerPlace.h"

namespace lumora {

/// Shows by its mesh's colour what pointers do with an object: cyan while they are on it, red when it was clicked.
class ObjectChecker : public Component, public PointerHover, public PointerClick {
public:
    void Start() override { GiveShape(GetObject()); }
    void OnPointerEnter(PointerEvent&) override { Show({0, 1, 1, 1}); }
    void OnPointerExit(PointerEvent&) override { Show({0.5f, 0.5f, 0.5f, 1}); }
    void OnPointerClick(PointerEvent&) override { Show({1, 0, 0, 1}); }

private:
    void Show(const Colour& colour);
};

} // namespace lumora
