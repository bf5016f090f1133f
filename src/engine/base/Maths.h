#pragma once

#include <glm/glm.hpp>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>

namespace lumora {

/// Red, green, blue and opacity from 0 to 1; the colours are not multiplied by the opacity.
using Colour = glm::vec4;

/// A half line; the direction has length 1.
struct Ray {
    glm::vec3 origin{0};
    glm::vec3 direction{0, 0, 1};
    glm::vec3 At(float distance) const { return origin + direction * distance; }
};

/// An upright rectangle by its lower left corner.
struct Rect {
    glm::vec2 min{0};
    glm::vec2 size{0};
    glm::vec2 Max() const { return min + size; }
    glm::vec2 Centre() const { return min + size * 0.5f; }
    bool Contains(glm::vec2 point) const {
        return point.x >= min.x && point.y >= min.y && point.x < min.x + size.x && point.y < min.y + size.y;
    }
};

// Angles are degrees. Positive about y turns right, positive about x turns down.

/// The rotation by these angles: about z, then x, then y.
glm::quat Euler(glm::vec3 degrees);
inline glm::quat Euler(float x, float y, float z) { return Euler({x, y, z}); }

/// The angles of a rotation, each in [0, 360).
glm::vec3 EulerAngles(const glm::quat& rotation);

/// Looks along `forward`, with the head towards `up`.
glm::quat LookRotation(glm::vec3 forward, glm::vec3 up = {0, 1, 0});

/// The point that a tour names by pan (positive to the left), tilt (positive up) and distance.
glm::vec3 PanTiltPoint(float pan, float tilt, float distance);

/// The vector with length 1, or zero when it is no longer than 0.00001.
glm::vec3 Normalised(glm::vec3 vector);

/// The same angle in (-180, 180].
float WrapSigned(float degrees);
/// The same angle in [0, 360).
float WrapPositive(float degrees);

} // namespace lumora
