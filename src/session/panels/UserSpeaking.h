#pragma once

#include "engine/peers/VoiceChat.h"
#include "engine/ui/Graphic.h"

#include <array>

namespace lumora {

class PlayerScript;

/// Three bars in a visitor's row: they show whether the microphone is on, and how loudly the visitor speaks.
class UserSpeaking : public Component {
public:
    static UserSpeaking& Create(Rectangle& row, PlayerScript& player);
    void Update() override;

    float barMinHeight = 5, barSideHeight = 12, barCenterHeight = 22;
    /// The factor from the amplitude to the part of the full height.
    float amplitudeMultiplier = 50;

private:
    void Show(const Colour& colour, float side, float centre);

    Ref<PlayerScript> player;
    /// Left, middle, right.
    std::array<Ref<Graphic>, 3> bars;
    float sideHeight = 0, centreHeight = 0;
};

} // namespace lumora
