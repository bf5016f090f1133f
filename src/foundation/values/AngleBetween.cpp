/*
 * Computes angles in degrees from dot products, limited to the range of acos because rounding can
 * push them slightly past 1, where the result would be NaN.
 */
#include "foundation/values/AngleBetween.h"

#include <algorithm>
#include <cmath>

namespace lumora {

float AngleBetween(glm::vec3 a, glm::vec3 b) {
    float lengths = glm::length(a) * glm::length(b);
    return lengths < 1e-15f ? 0 : glm::degrees(std::acos(std::clamp(glm::dot(a, b) / lengths, -1.0f, 1.0f)));
}

float AngleBetween(const glm::quat& a, const glm::quat& b) {
    // A quaternion and its negative are the same rotation, so the sign is dropped. The dot product
    // gives the cosine of half the angle, hence the doubling below.
    float cosine = std::min(std::abs(glm::dot(a, b)), 1.0f);
    return cosine > 0.999999f ? 0 : 2 * glm::degrees(std::acos(cosine)); // the rest is only a rounding error
}

} // namespace lumora
