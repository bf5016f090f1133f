/*
 * Checks the geometry between screen and world, and rays against colliders. The camera test sends
 * points through WorldToScreen and ScreenToWorld and compares them with the ray and the frustum
 * planes for the same pixel. The collider tests cast rays at shapes whose distances are worked out
 * by hand. Objects live in a TestWorld, which each test creates first.
 */
#include "engine/graphics/Camera.h"
#include "engine/graphics/Collider.h"
#include "engine/graphics/Display.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

void ExpectNear(glm::vec3 a, glm::vec3 b) {
    EXPECT_LT(glm::distance(a, b), 0.001f)
        << a.x << " " << a.y << " " << a.z << ", not " << b.x << " " << b.y << " " << b.z;
}

TEST(Camera, FindsItsWayFromTheScreenToTheWorldAndBack) {
    TestWorld world;
    Display::Resize(200, 100);
    auto& camera = Object::Create("Camera").Add<Camera>();
    camera.fieldOfView = 90;
    // A camera is the main one by the tag of its object, not merely by being the only one.
    EXPECT_EQ(Camera::Main(), nullptr);
    camera.GetObject().tag = "MainCamera";
    EXPECT_EQ(Camera::Main(), &camera);

    ExpectNear(camera.WorldToScreen({0, 0, 5}), {100, 50, 5});
    // With 90 degrees of height, the view at depth 1 reaches 1 up and, as the screen is twice as
    // wide as high, 2 to the side. So this point lies in the top left corner, with y counted from
    // the bottom and z giving the depth.
    ExpectNear(camera.WorldToScreen({-2, 1, 1}), {0, 100, 1});
    EXPECT_LT(camera.WorldToScreen({0, 0, -5}).z, 0);

    camera.GetObject().SetLocalPosition({2000, 3, 0});
    camera.GetObject().SetLocalRotation(Euler(20, 90, 0));
    // The right half of the screen, which is x from 100 to 200; 130 lies inside it and the 90 used
    // below outside.
    camera.viewport = {{0.5f, 0}, {0.5f, 1}};
    glm::vec3 there = camera.ScreenToWorld({130, 80}, 7);
    ExpectNear(camera.WorldToScreen(there), {130, 80, 7});
    Ray ray = camera.ScreenRay({130, 80});
    // The depth of 7 is measured along the view, not along the ray, so the distance on the ray is
    // found by projecting the point onto it.
    ExpectNear(ray.At(glm::dot(there - ray.origin, ray.direction)), there);
    for (glm::vec4 plane : camera.FrustumPlanes()) EXPECT_GT(glm::dot(plane, glm::vec4(there, 1)), 0);
    int outside = 0;
    for (glm::vec4 plane : camera.FrustumPlanes())
        outside += glm::dot(plane, glm::vec4(camera.ScreenToWorld({90, 80}, 7), 1)) < 0;
    // A point inside is on the positive side of all planes. This one is too far left but right in
    // height and depth, so exactly one plane rejects it.
    EXPECT_EQ(outside, 1);
}

TEST(Collider, RaysMeetShapesFromOutsideAndFromInside) {
    TestWorld world;
    // The turn lays the local z axis along the world's x, so the scale of 4 counts in the
    // direction of the rays. A unit box then reaches from x = 8 to 12 and from y = -1 to 1.
    Object& holder = Object::Create("Holder"); // a holder that is rotated, moved and scaled
    holder.SetLocalPosition({10, 0, 0});
    holder.SetLocalRotation(Euler(0, 90, 0));
    holder.SetLocalScale({2, 2, 4});
    struct {
        const char* shape;
        std::function<void(Object&)> add;
        float outside, inside;
    } cases[] = {
        {"box", [](Object& o) { o.Add<BoxCollider>(); }, 8, 2},
        {"flat box",
         [](Object& o) {
             o.Add<BoxCollider>().size = {1, 1, 0};
         },
         10, -1},
        {"sphere", [](Object& o) { o.Add<SphereCollider>(); }, 8, 2},
        {"quad", [](Object& o) { o.Add<MeshCollider>().mesh = Mesh::Quad(); }, 10, -1},
    };
    for (auto& [shape, add, outside, inside] : cases) {
        Object& object = Object::Create("Shape", holder);
        add(object);
        auto hit = Collider::Cast({{0, 0.3f, 0}, {1, 0, 0}});
        ASSERT_TRUE(hit) << shape;
        // The tolerance allows for the sphere, which the scale stretches to half-lengths of 2
        // along x and 1 upwards. At a height of 0.3 it is met at about 8.09 instead of 8.
        EXPECT_NEAR(hit->distance, outside, 0.5f) << shape;
        ExpectNear(hit->point, {hit->distance, 0.3f, 0});
        // Starts just past the centre: solid shapes are left at x = 12, about 2 further on, while
        // flat ones already lie behind and give no hit, written as -1.
        auto within = Collider::Cast({{10.01f, 0, 0}, {1, 0, 0}});
        EXPECT_NEAR(within ? within->distance : -1, inside, 0.02f) << shape;
        EXPECT_FALSE(Collider::Cast({{0, 0.3f, 0}, {-1, 0, 0}})) << shape;
        EXPECT_FALSE(Collider::Cast({{0, 1.3f, 0}, {1, 0, 0}})) << shape;
        EXPECT_FALSE(Collider::Cast({{0, 0.3f, 0}, {1, 0, 0}}, 5)) << shape;
        // A scale of zero can't be inverted to bring the ray into the shape's space, so it has to
        // count as a miss.
        object.SetLocalScale(0);
        EXPECT_FALSE(Collider::Cast({{0, 0.3f, 0}, {1, 0, 0}})) << shape;
        // Removed so that the next shape is not hidden by this one.
        object.Destroy();
    }
}

TEST(Collider, GivesTheNearestHitsFirst) {
    TestWorld world;
    for (int place : {5, 2, 9, 7, 3}) {
        Object& object = Object::Create("At " + std::to_string(place));
        // The centre is half a unit further, so the front face of each unit box lies at the whole
        // number.
        object.SetLocalPosition({0, 0, place + 0.5f});
        object.SetLayer(place == 3 ? Layer::Models : Layer::Default);
        object.Add<BoxCollider>();
    }
    RayHit hits[3];
    // Five boxes are hit but there is room for three, which must be the nearest and not the first
    // created.
    ASSERT_EQ(Collider::CastAll({}, hits), 3);
    EXPECT_EQ(hits[0].distance, 2);
    EXPECT_EQ(hits[1].distance, 3);
    EXPECT_EQ(hits[2].distance, 5);
    // The box at 3 is on another layer and those at 7 and 9 are beyond the limit of 6, which
    // leaves 2 and 5.
    ASSERT_EQ(Collider::CastAll({}, hits, 6, LayerBit(Layer::Default)), 2);
    EXPECT_EQ(hits[1].collider->GetObject().Name(), "At 5");
}

} // namespace
} // namespace lumora
