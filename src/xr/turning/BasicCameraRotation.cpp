#include "xr/turning/BasicCameraRotation.h"

#include "engine/base/Clock.h"

#include <algorithm>
#include <cmath>

namespace lumora {

void BasicCameraRotation::RotateUpDown(float amount) { Turn({0, amount * float(Time::Delta())}); }
void BasicCameraRotation::RotateRightLeft(float amount) { Turn({-amount * float(Time::Delta()), 0}); }

float BasicCameraRotation::Tilt() const {
    return glm::degrees(std::atan2(GetObject().Forward().y, GetObject().Up().y));
}

void BasicCameraRotation::Turn(glm::vec2 degrees) {
    if (degrees == glm::vec2(0)) return;
    // When the view points straight up or down, only the right axis still tells the heading.
    glm::vec3 right = GetObject().Right();
    float heading = glm::degrees(std::atan2(-right.z, right.x));
    float tilt = std::clamp(Tilt() + degrees.y, -90.0f, 90.0f);
    GetObject().SetRotation(Euler(-tilt, heading + degrees.x, 0));
}

} // namespace lumora
