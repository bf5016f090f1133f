#pragma once

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

#include <array>

namespace lumora {

/// Restarts a tour when nobody has used the player for some minutes, so that the next visitor sees the tour's
/// beginning. Takes no steps while its preference is off.
class InactivityResponse : public Component {
public:
    void Awake() override;
    void OnEnable() override;
    void Update() override;

    /// Restarts the film around the viewer if there is one, else the tour.
    static void RestartVideoOrTour();

private:
    bool HeadsetMoved();

    double lastInput = 0;
    /// The directions of the head and the two hands when they last moved.
    std::array<glm::vec3, 3> directions{};
};

} // namespace lumora
