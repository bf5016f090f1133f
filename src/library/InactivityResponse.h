#pragma once

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

#include <array>

namespace lumora {

/// Starts a tour again when nobody has been there for some minutes, so that the next visitor finds its beginning. It
/// takes no steps while its preference is off.
class InactivityResponse : public Component {
public:
    void Awake() override;
    void OnEnable() override;
    void Update() override;

    /// The film that stands all around the viewer, else the tour.
    static void RestartVideoOrTour();

private:
    bool HeadsetMoved();

    double lastInput = 0;
    /// Where the head and the two hands pointed when they last moved.
    std::array<glm::vec3, 3> directions{};
};

} // namespace lumora
