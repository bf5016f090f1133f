#pragma once

#include "engine/physics/RigidBody.h"

namespace lumora {

/// Brings the body beside it home, some time after it was let go, or when it has been far away for that long.
class ResetPosRot : public Component {
public:
    /// Sets the home in the world, and moves the body there at once. There it falls as it does now, or floats.
    void SetHome(glm::vec3 position, const glm::quat& rotation, float timer, float distance);
    void OnSelect() { isHeld = true; }
    void OnSelectExit();
    void ReturnHome();
    void FixedUpdate() override;

    bool resetPosition = false, resetRotation = false;

private:
    Routine FreezePosition(Ref<RigidBody> body);

    glm::vec3 homePosition{0};
    glm::quat homeRotation{1, 0, 0, 0};
    float resetTimer = 0, resetDistance = 0;
    bool isHeld = false, floatingAfterHeld = false, homeGravity = false;
    /// In game time.
    double lastHeld = 0, lastHome = 0;
    RoutineHandle freezing;
};

} // namespace lumora
