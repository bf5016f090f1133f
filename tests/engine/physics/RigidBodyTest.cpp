/*
 * Drops cubes onto the ground, moves free ones, and compares their heights and turning with what
 * the simulated time should give. Bodies are made in the fixture's world, which must be run or
 * stepped for them to move. Gravity acts on a cube only where a test asks for it.
 */
#include "engine/physics/RigidBody.h"

#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

struct RigidBodyTest : testing::Test {
    /// A cube of one metre, whose object's place is the middle of its underside.
    static RigidBody& Cube(glm::vec3 position) {
        Object& object = Object::Create("Cube");
        object.SetPosition(position);
        std::vector<glm::vec3> corners;
        // The three bits of i choose the sides: i = 5 gives x = 0.5, y = 0 and z = 0.5.
        for (int i = 0; i < 8; i++) corners.emplace_back(float(i & 1) - 0.5f, i >> 1 & 1, float(i >> 2) - 0.5f);
        auto& body = object.Add<RigidBody>();
        body.SetHulls({corners});
        return body;
    }
    static void AddGround() { Object::Create("Ground").Add<RigidBody>().SetGround(); }
    static float Height(const RigidBody& body) { return body.GetObject().Position().y; }
    TestWorld world;
};

TEST_F(RigidBodyTest, BodiesRestOnTheGroundAndOnEachOtherUnlessOneSaysNo) {
    AddGround();
    RigidBody &lower = Cube({0, 0.5f, 0}), &upper = Cube({0, 3, 0}), &ghost = Cube({5, 1, 0}),
              &weightless = Cube({9, 0, 0});
    // At twice the size its top lies at 2 once it is on the ground, which is where the upper cube
    // must come to rest.
    lower.GetObject().SetLocalScale(2);
    lower.useGravity = upper.useGravity = ghost.useGravity = true;
    ghost.meets = [](auto&) { return false; };
    world.Run(5);
    EXPECT_NEAR(Height(lower), 0, 0.03);
    EXPECT_NEAR(Height(upper), 2, 0.05);
    EXPECT_LT(Height(ghost), -100);
    EXPECT_NEAR(Height(weightless), 0, 0.02) << "touching the ground gives it no push";
}

TEST_F(RigidBodyTest, HundredsOfBodiesMayTouch) {
    AddGround();
    std::vector<RigidBody*> cubes;
    for (int i = 0; i < 200; i++) {
        // Twenty to a row and 3 m apart, so they touch the ground but not each other: number 47
        // stands at x = 21, z = 6.
        cubes.push_back(&Cube({i % 20 * 3, 0.2f, i / 20 * 3}));
        cubes.back()->useGravity = true;
    }
    world.Run(1);
    for (RigidBody* cube : cubes) EXPECT_NEAR(Height(*cube), 0, 0.03);
}

TEST_F(RigidBodyTest, ItIsSeenMovingEvenlyBetweenTheStepsAndGoesWhereItIsPut) {
    RigidBody& body = Cube({0, 0, 0});
    body.velocity = {0, 9, 0};
    body.angularVelocity = {0, 90, 0};
    world.Run(0.5);
    for (int frame = 0; frame < 20; frame++) {
        float before = Height(body);
        world.Step(1.0 / 90);
        // 9 m/s over a frame of 1/90 s makes 0.1 m.
        EXPECT_NEAR(Height(body) - before, 0.1, 0.005);
    }
    // 90 degrees a second for 0.5 + 20/90 s makes 65 degrees.
    EXPECT_NEAR(EulerAngles(body.GetObject().Rotation()).y, 90 * (0.5 + 20 / 90.0), 4);

    body.GetObject().SetPosition({0, -7, 0});
    // The upward velocity of 9 is still set; unfrozen, the body would rise 1.8 m in 0.2 s.
    body.freezePosition = true;
    world.Run(0.2);
    EXPECT_NEAR(Height(body), -7, 0.001);
}

} // namespace
} // namespace lumora
