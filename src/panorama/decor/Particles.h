#pragma once

#include "engine/graphics/Drawable.h"

namespace lumora {

/// Weather around its object, or confetti from it. The graphics card moves them: a frame pays for one call.
class Particles : public Drawable {
public:
    enum class Kind { Snow, Rain, Leaves, Butterflies, Confetti, ConfettiRain, ConfettiBomb, ConfettiFountain, Bubbles };
    explicit Particles(Kind kind);
    void Start() override;
    void Collect(const Camera& camera, DrawList& list) override;

private:
    std::unique_ptr<Mesh> mesh;
    Material material{"particles"};
    double start = 0;
};

} // namespace lumora
