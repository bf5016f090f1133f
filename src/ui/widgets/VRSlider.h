#pragma once

#include "engine/ui/Slider.h"

namespace lumora {

/// A slider for every kind of pointer. Looking at a place for a while moves the head there.
class VRSlider : public Slider {
public:
    void OnPointerMove(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;

private:
    /// The place at which the user looks, from 0 to 1.
    std::optional<float> restsAt;
    float lookedAt = 0;
};

} // namespace lumora
