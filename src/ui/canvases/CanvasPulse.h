#pragma once

#include "engine/base/Clock.h"
#include "engine/ui/Canvas.h"

#include <cmath>

namespace lumora {

/// Lets the group beside it swell from faint to opaque and back.
class CanvasPulse : public Component {
public:
    void Update() override {
        constexpr float faintest = 0.3f;
        double wave = 1 - std::abs(std::fmod(Time::Now() * changeSpeed, 2) - 1);
        GetObject().GetOrAdd<CanvasGroup>().alpha = glm::mix(faintest, 1.0f, float(wave));
    }

    /// At 1 each way takes a second.
    float changeSpeed = 1;
};

} // namespace lumora
