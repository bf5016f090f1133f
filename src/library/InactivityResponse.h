#pragma once

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"

#include <array>

namespace lumora {

/// Begins anew when nobody has used the player for some minutes, so that the next visitor sees the first tour's start.
/// Takes no steps while its preference is off.
class InactivityResponse : public Component {
public:
    void Awake() override;
    void OnEnable() override;
    void Update() override;

private:
    bool HeadsetMoved();
    bool SomebodyListens();

    /// When somebody last used a device, and when there was last a sign of anybody.
    double lastUse = 0, lastSign = 0;
    /// Whether a film or sound plays, and whether it is a visitor's.
    bool playing = false, wanted = false;
    /// The directions of the head and the two hands when they last moved.
    std::array<glm::vec3, 3> directions{};
};

} // namespace lumora
