/*
 * Moves its object towards the source camera each frame, with separate thresholds for place and
 * rotation.
 */
#include "session/mirroring/CamSynchronizer.h"

#include "engine/base/Clock.h"
#include "foundation/values/AngleBetween.h"

#include <cmath>

namespace lumora {

void CamSynchronizer::LateUpdate() {
    if (!sourceCamera) return;
    Object& self = GetObject();
    glm::vec3 place = sourceCamera->Position();
    glm::quat turn = sourceCamera->Rotation();

    // At 0.2 the rate is 40.4, which closes about 49% of the gap in 1/60 second; at 1 it is 2. The
    // exponential keeps the speed independent of the frame rate.
    float rate = 50 - 48 * std::min(stabilization, 1.0f);
    float part = stabilization <= 0 ? 1 : 1 - std::exp(-rate * float(Time::Delta()));
    if (glm::distance(self.Position(), place) > positionThreshold)
        self.SetPosition(glm::mix(self.Position(), place, part));
    if (AngleBetween(self.Rotation(), turn) > rotationThreshold)
        self.SetRotation(part == 1 ? turn : glm::slerp(self.Rotation(), turn, part));
}

} // namespace lumora
