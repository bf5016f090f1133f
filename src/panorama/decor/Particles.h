#pragma once

#include "engine/graphics/Drawable.h"

namespace lumora {

/// Weather around its object, or confetti from it. The graphics card moves the particles, so a frame costs one call.
class Particles : public Drawable {
public:
    enum class Kind {
        Snow,
        Rain,
        Leaves,
        Butterflies,
        Confetti,
        ConfettiRain,
        ConfettiBomb,
        ConfettiFountain,
        Bubbles
    };
    /// How many seconds a bubble rises.
    static constexpr float ascent = 2;
    explicit Particles(Kind kind);
    void OnEnable() override;
    /// Makes no new particles; those in the air stay until their end.
    void End();
    void Collect(const Camera& camera, DrawList& list) override;

private:
    std::unique_ptr<Mesh> mesh;
    Material material{"particles"};
    double start = 0;
    glm::vec4 births{0};
};

} // namespace lumora
