/*
 * Turns angles into rotations and back, with x to the right, y up and z forward. Callers use
 * degrees, and radians appear only within. Normalised gives zero for a vector too short to have a
 * direction, and LookRotation relies on that to notice input that names no direction.
 */
#include "engine/base/Maths.h"

#include <glm/gtx/quaternion.hpp>

#include <cmath>

namespace lumora {

glm::quat Euler(glm::vec3 degrees) {
    glm::vec3 angles = glm::radians(degrees);
    return glm::angleAxis(angles.y, glm::vec3(0, 1, 0)) * glm::angleAxis(angles.x, glm::vec3(1, 0, 0)) *
           glm::angleAxis(angles.z, glm::vec3(0, 0, 1));
}

// Undoes Euler by reading where the axes went. x lies between -90 and 90 before it is wrapped, so
// Euler(100, 0, 0) comes back as (80, 180, 180), which is the same rotation.
glm::vec3 EulerAngles(const glm::quat& rotation) {
    glm::mat3 axes = glm::mat3_cast(rotation);
    glm::vec3 right = axes[0], up = axes[1], forward = axes[2];
    float level = std::hypot(forward.x, forward.z);
    glm::vec3 angles{std::atan2(-forward.y, level), std::atan2(forward.x, forward.z), std::atan2(right.y, up.y)};
    // When the view points straight up or down, y and z turn about the same axis: the whole turn is counted as y.
    if (level < 1e-5f) angles = {angles.x, std::atan2(-right.z, right.x), 0};
    angles = glm::degrees(angles);
    return {WrapPositive(angles.x), WrapPositive(angles.y), WrapPositive(angles.z)};
}

glm::quat LookRotation(glm::vec3 forward, glm::vec3 up) {
    forward = Normalised(forward);
    if (forward == glm::vec3(0)) return {1, 0, 0, 0};
    glm::vec3 right = Normalised(glm::cross(up, forward));
    // `up` is parallel to `forward` or zero, so it cannot fix the roll: take the shortest turn
    // from z.
    if (right == glm::vec3(0)) return glm::rotation(glm::vec3(0, 0, 1), forward);
    return glm::quat_cast(glm::mat3(right, glm::cross(forward, right), forward));
}

// Pan 90, tilt 0 and distance 2 give (-2, 0, 0).
glm::vec3 PanTiltPoint(float pan, float tilt, float distance) {
    return Euler(-tilt, -pan, 0) * glm::vec3(0, 0, distance);
}

glm::vec3 Normalised(glm::vec3 vector) {
    float length = glm::length(vector);
    return length > 0.00001f ? vector / length : glm::vec3(0);
}

float WrapSigned(float degrees) {
    float positive = WrapPositive(degrees);
    return positive > 180 ? positive - 360 : positive;
}

// -30 gives 330; NaN and infinity give 0.
float WrapPositive(float degrees) {
    float rest = std::fmod(degrees, 360.0f);
    if (rest < 0) rest += 360;
    return rest > 0 && rest < 360 ? rest : 0; // a tiny negative angle rounds up to 360
}

} // namespace lumora
