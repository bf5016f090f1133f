#pragma once

#include "engine/ui/Graphic.h"

namespace lumora {

/// Frosted glass: in its rectangle, all that was drawn before it is seen blurred. Pointers go through it.
class BlurredBackdrop : public Graphic {
public:
    BlurredBackdrop();
    /// `blur` is a standard deviation, as in style sheets. The radii are those of the lower left, upper left, upper
    /// right and lower right corner.
    void SetLook(float blur, glm::vec4 radii);
    void Paint(CanvasPainter& painter) override;

private:
    MaterialPtr material = std::make_shared<Material>("backdrop");
};

} // namespace lumora
