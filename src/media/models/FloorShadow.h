#pragma once

#include "engine/graphics/Drawable.h"

namespace lumora {

/// A soft shadow on the floor below a model. A panorama has no depth: without a shadow, a standing model seems to
/// hover.
class FloorShadow : public Drawable {
public:
    /// The box around the model, in its object's frame.
    FloorShadow(glm::vec3 boundsMin, glm::vec3 boundsMax);
    void Collect(const Camera& camera, DrawList& list) override;

private:
    glm::vec3 middle, reach;
    Material material{"unlit"};
};

} // namespace lumora
