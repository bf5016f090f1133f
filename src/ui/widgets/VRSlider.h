#pragma once

#include "engine/ui/Slider.h"

namespace lumora {

/// A slider for every kind of pointer: its head also goes to where a look rests.
class VRSlider : public Slider {
public:
    void OnPointerMove(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;

private:
    /// Where the look came to rest, from 0 to 1.
    std::optional<float> restsAt;
    float lookedAt = 0;
};

} // namespace lumora
