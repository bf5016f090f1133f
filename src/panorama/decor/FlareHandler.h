#pragma once

#include "engine/graphics/Drawable.h"

namespace lumora {

/// A sun or a lamp at its object's place: its glow, its reflections across the view, and the glare for a viewer who
/// looks into it.
class FlareHandler : public Drawable {
public:
    /// `type` is the number of a look, from 1; brightness and glare are percentages.
    void Initialize(int type, const Colour& colour, float alpha, float blinding);
    /// Fades out for good: for the splash's flare, when the splash is over.
    void FadeOut(float seconds);
    void Collect(const Camera& camera, DrawList& list) override;

private:
    int look = 0;
    Colour color{1};
    float initialBrightness = 0, flareBlinding = 0, strength = 1;
    /// The materials of the flare's parts.
    std::vector<Material> materials;
};

} // namespace lumora
