/*
 * Checks the angle functions against points and rotations worked out by hand. Pan and tilt place a
 * point on a sphere, Euler builds a rotation, EulerAngles reads one back, and LookRotation turns
 * the z axis to a direction. Forward is +z and up is +y throughout.
 */
#include "engine/base/Maths.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

void ExpectNear(glm::vec3 actual, glm::vec3 expected) {
    EXPECT_LT(glm::distance(actual, expected), 2e-3f) << fmt::format("{} {} {}", actual.x, actual.y, actual.z);
}

TEST(Angles, ToursAndScenesTurnOppositeWays) {
    ExpectNear(PanTiltPoint(0, 0, 10), {0, 0, 10});
    // Pan 90 leads to -x, while a turn by 90 about y below leads from +z to +x.
    ExpectNear(PanTiltPoint(90, 0, 10), {-10, 0, 0});
    // The height is 10 * sin 30 = 5 and the depth 10 * cos 30 = 8.66.
    ExpectNear(PanTiltPoint(0, 30, 10), {0, 5, 8.66f});
    ExpectNear(Euler(0, 90, 0) * glm::vec3(0, 0, 1), {1, 0, 0});
    ExpectNear(Euler(90, 0, 0) * glm::vec3(0, 0, 1), {0, -1, 0});
}

TEST(Angles, ReadBackTheSameRotation) {
    ExpectNear(EulerAngles(Euler(10, 200, 30)), {10, 200, 30});
    ExpectNear(EulerAngles(Euler(-10, -20, -30)), {350, 340, 330});
    for (float x : {-90.0f, -89.0f, 0.0f, 45.0f, 90.0f, 135.0f})
        for (float y : {0.0f, 100.0f, 180.0f, 270.0f})
            for (float z : {0.0f, 90.0f, 300.0f}) {
                SCOPED_TRACE(fmt::format("{} {} {}", x, y, z));
                glm::quat rotation = Euler(x, y, z);
                glm::vec3 angles = EulerAngles(rotation);
                glm::quat again = Euler(angles);
                // At 90 degrees about x several sets of angles give one rotation, and a quaternion
                // and its negative are the same turn, so the rotations are compared and the sign
                // ignored.
                EXPECT_NEAR(std::abs(glm::dot(rotation, again)), 1, 1e-5);
                EXPECT_TRUE(glm::all(glm::greaterThanEqual(angles, glm::vec3(0))) &&
                            glm::all(glm::lessThan(angles, glm::vec3(360))));
            }
}

TEST(Angles, LookAlong) {
    for (glm::vec3 forward : {glm::vec3(1, 2, 3), {0, 1, 0}, {0, -1, 0}, {0, 0, -1}}) {
        glm::quat rotation = LookRotation(forward);
        ExpectNear(rotation * glm::vec3(0, 0, 1), glm::normalize(forward));
        // The view may tip up or down but must not end upside down.
        EXPECT_GE((rotation * glm::vec3(0, 1, 0)).y, -1e-4f);
    }
    EXPECT_EQ(LookRotation({0, 0, 0}), glm::quat(1, 0, 0, 0));
}

TEST(Angles, Wrap) {
    for (auto [angle, aSigned, positive] : {std::array{190.0f, -170.0f, 190.0f},
                                            {180, 180, 180},
                                            {-180, 180, 180},
                                            {720, 0, 0},
                                            {-1, -1, 359},
                                            {-1e-9f, 0, 0}}) {
        // The signed range includes 180 but not -180. For -1e-9f, adding 360 would round to 360
        // itself, which lies outside the positive range, so 0 is expected.
        EXPECT_EQ(WrapSigned(angle), aSigned);
        EXPECT_EQ(WrapPositive(angle), positive);
    }
    EXPECT_EQ(Normalised({0.00001f, 0, 0}), glm::vec3(0));
}

} // namespace
