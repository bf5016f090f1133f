#include "session/mirroring/CamSynchronizer.h"

#include "engine/base/Clock.h"

#include <cmath>

namespace lumora {

void CamSynchronizer::LateUpdate() {
    if (!sourceCamera) return;
    Object& self = GetObject();
    glm::vec3 place = sourceCamera->Position();
    glm::quat turn = sourceCamera->Rotation();
    float cosine = std::min(std::abs(glm::dot(self.Rotation(), turn)), 1.0f);
    float degrees = cosine > 0.999999f ? 0 : 2 * glm::degrees(std::acos(cosine));

    float rate = 50 - 48 * std::min(stabilization, 1.0f);
    float part = stabilization <= 0 ? 1 : 1 - std::exp(-rate * float(Time::Delta()));
    if (glm::distance(self.Position(), place) > positionThreshold)
        self.SetPosition(glm::mix(self.Position(), place, part));
    if (degrees > rotationThreshold) self.SetRotation(part == 1 ? turn : glm::slerp(self.Rotation(), turn, part));
}

} // namespace lumora
