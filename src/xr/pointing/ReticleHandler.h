#pragma once

#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"

#include <string>

namespace lumora {

class PointerRay;

/// The sign at a pointer's end: a dot, a ring that fills while the user looks at something, and the name of the object
/// there. It stands below its pointer's object, and looks equally large at any distance.
class ReticleHandler : public Component {
public:
    /// After the pointers have moved.
    static constexpr int updateOrder = 100;
    void LateUpdate() override;
    void OnDisable() override;

    /// The reticle's parts, on a canvas below this object. Their looks are built in `ui`.
    Ref<CanvasGroup> reticleCanvas;
    Ref<Object> reticleDot;
    /// An empty ring hides its track.
    Ref<Ring> reticleLoader;
    Ref<Object> loaderTrack;
    /// An empty label hides its plate.
    Ref<Label> reticleText;
    Ref<Rectangle> textPlate;

private:
    void Place(const PointerRay* ray, const Camera& camera);
    void ShowText(const Camera& camera);
    void FitText();
    void PlaceText(glm::vec2 pointer);
    std::string lastText;
    long textShownFrom = 0;
    /// The flat screen's size, in units.
    glm::vec2 screen{0};
};

} // namespace lumora
