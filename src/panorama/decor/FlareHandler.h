#pragma once

#include "engine/graphics/Drawable.h"

namespace lumora {

/// A sun or a lamp at its object's place: its glow, its ghosts across the view, and the glare of looking into it.
class FlareHandler : public Drawable {
public:
    /// Looks count from 1; brightness and glare are percentages.
    void Initialize(int type, const Colour& colour, float alpha, float blinding);
    /// Over five seconds, for good: one of the splash, when that has finished.
    void FadeOut();
    void Collect(const Camera& camera, DrawList& list) override;

private:
    int look = 0;
    Colour color{1};
    float initialBrightness = 0, flareBlinding = 0, strength = 1;
    /// One for each of its parts.
    std::vector<Material> materials;
};

} // namespace lumora
