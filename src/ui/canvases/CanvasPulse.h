#pragma once

#include "engine/base/Clock.h"
#include "engine/ui/Canvas.h"
#include "foundation/edition/SettingsClass.h"

#include <cmath>

namespace lumora {

/// Lets the group beside it swell from faint to opaque and back.
class CanvasPulse : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Update() override {
        constexpr float faintest = 0.3f;
        double wave = 1 - std::abs(std::fmod(Time::Now() * changeSpeed, 2) - 1);
        GetObject().GetOrAdd<CanvasGroup>().alpha = glm::mix(faintest, 1.0f, float(wave));
    }

    SETTING(float, changeSpeed, 1, "at 1 each way takes a second");
};

} // namespace lumora
