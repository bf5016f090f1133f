#pragma once

#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"

#include <string>

namespace lumora {

/// The sign at a pointer's end: a dot, a ring that fills while something is looked at, and the name of what lies there.
/// It looks equally large at any distance.
class ReticleHandler : public Component {
public:
    void LateUpdate() override;

    /// Its parts. Their looks are built in `ui`.
    Ref<CanvasGroup> reticleCanvas;
    Ref<Object> reticleDot;
    Ref<Ring> reticleLoader;
    /// An empty one hides its plate.
    Ref<Label> reticleText;
    Ref<Rectangle> textPlate;

private:
    void Place();
    void ShowText();
    std::string lastText;
};

} // namespace lumora
